/*
 * Builds made-up plan cards and the progress that belongs to them. `examplePlan` fills a whole
 * card from a few short steps, and `exampleProgress` takes such a card and derives one entry for
 * each of its steps, so that step ids and the run id agree between the two. In both, `changes` is
 * spread last and replaces what was computed before it.
 */
import type { Bot } from '#contract/bots/bot.ts'
import type { GroupPlanStep } from '#contract/groups/plan.ts'
import type { GroupPlanCard } from '#contract/groups/planCard.ts'
import type { GroupPlanProgress, GroupPlanStepProgress } from '#contract/groups/planProgress.ts'

/**
 * Cards made here share this id until a caller gives another one, which two cards on one page
 * need.
 */
const planId = '00000000-0000-4000-8000-000000000400'

export type ExampleStep = Pick<GroupPlanStep, 'id' | 'title'> &
  Partial<GroupPlanStep> & {
    /** Whose step it is; the first member's otherwise. */
    by?: Bot | undefined
  }

/** A plan for tests and the gallery. */
export function examplePlan(groupId: string, members: readonly Bot[], name: string, steps: readonly ExampleStep[], changes: Partial<GroupPlanCard> = {}): GroupPlanCard {
  // Keeps the order of `steps`, since the plan below looks its owners up by index.
  const owners = steps.map(({ id, by = members[0] }) => ({ stepId: id, botId: by?.id ?? '' }))
  return {
    schemaVersion: 1, id: planId, groupId, originRunId: planId, cycleId: planId, budgetRootRunId: planId, status: 'pending', confirmedByUser: false, budgetUsd: 20,
    owners,
    plan: {
      name, estimatedCostUsd: 1.5,
      steps: steps.map(({ by: _by, ...step }, index) => ({
        owner: { botId: owners[index]?.botId ?? '' }, task: step.title, dependsOn: [], inputs: [], maxFixRounds: 2,
        deliverables: [{ id: 'file', path: `${step.id}.md`, kind: 'md' }],
        acceptance: [{ id: 'there', check: 'exists', deliverable: 'file' }], ...step,
      })),
    },
    ...changes,
  }
}

export function exampleProgress({ id, plan }: GroupPlanCard, steps: readonly Partial<GroupPlanStepProgress>[], changes: Partial<GroupPlanProgress> = {}): GroupPlanProgress {
  // Matched by position: a step past the end of `steps` stays waiting at attempt 0.
  const told = plan.steps.map(({ id: stepId }, index): GroupPlanStepProgress => ({ stepId, status: 'waiting', attempt: 0, ...steps[index] }))
  // A skipped step counts as passed: passed, skipped and running give 2 of 3.
  const passed = told.filter(({ status }) => status === 'passed' || status === 'skipped').length
  return { workflowRunId: id, status: 'running', stoppedReason: null, steps: told, passed, total: told.length, costUsd: 0.42, budgetUsd: 20, ...changes }
}
