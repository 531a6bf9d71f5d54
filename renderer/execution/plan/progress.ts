/*
 * Puts a plan's progress into a heading and counts its done steps.
 */
import type { TodoPlan } from '#contract/execution/todo.ts'
import type { Translator } from '#contract/text/translator.ts'

/** How far a plan is, in words. */
export function planHeading(plan: TodoPlan | undefined, t: Translator): string {
  if (!plan || plan.items.length === 0) return t('agentWork.planTitle')
  const total = plan.items.length
  // findIndex gives -1 when no step runs, which becomes 0 here; a running third step gives 3.
  const current = plan.items.findIndex(({ status }) => status === 'in_progress') + 1
  return current > 0 ? t('execution.progressRunning', { current, total }) : t('execution.progress', { done: stepsDone(plan), total })
}

/**
 * Cancelled steps don't count as done, yet they stay in the heading's total.
 */
export const stepsDone = ({ items }: TodoPlan): number => items.filter(({ status }) => status === 'done').length
