import type { HandoffSpec } from '#contract/groups/handoff.ts'
import type { DeliveryItem } from '#contract/receipts/delivery.ts'
import type { GroupWorkflow, WorkflowStep } from '#store/plans/groupWorkflowsRepo.ts'

import type { Brain } from '../../brain.ts'
import type { Tool } from '../../tools/tool.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { groupPlans as words } from '../../words/groupPlans.ts'
import { services as groupsOf } from '../groups/index.ts'
import { tellTask } from '../groups/taskNews.ts'
import { enterCopy } from './copies.ts'
import { definitionOf, isSettled, stepOf } from './steps.ts'

const MAX_UNCERTAIN = 20

/** The person is asked by the plan itself, in one place. */
const offersToStep = (_: Tool, name: string): boolean => name !== 'ask_user' && name !== 'group_plan'

/**
 * Gives a step to its member, as a task with a thread of its own. Work that was cut off goes on in its thread, where the
 * member still knows what it did. Called in the transaction that stores the workflow, so that no step begins twice.
 */
export function beginAttempt(brain: Brain, workflow: GroupWorkflow, step: WorkflowStep): GroupWorkflow {
  const { store } = brain
  const { paused, ...rest } = step
  const taskId = paused && step.taskId !== null ? step.taskId : newTask(brain, workflow, step)
  const definition = definitionOf(workflow, step.stepId)
  const input = [
    // It may have been cut off before it had read anything.
    words.step({ plan: workflow.name, goal: workflow.goal, ...definition, task: taskText(definition.task), before: doneBefore(brain, workflow, step), findings: step.findings }),
    taskId === step.taskId ? words.resumed(uncertainCalls(brain, step)) : earlierAttempt(brain, step),
  ].filter(Boolean).join('\n\n')
  const run = groupsOf(brain).work({
    groupId: workflow.groupId, botId: step.ownerBotId, taskId, input, offers: offersToStep,
    cause: { parentRunId: workflow.budgetRootRunId, cycleId: workflow.cycleId, ...(step.runId !== null && { afterRunId: step.runId }) },
  })
  store.database.afterCommit(() => tellTask(brain, taskId))
  return { ...workflow, steps: workflow.steps.map((known) => (known === step ? { ...rest, status: 'running', taskId, runId: run.id } : known)) }
}

const uncertainCalls = ({ store }: Brain, { runId }: WorkflowStep): string[] =>
  runId === null ? [] : store.toolJournal.uncertain(runId, MAX_UNCERTAIN).map(({ tool }) => tool)

/** What the member has to know of the attempt before this one. */
function earlierAttempt({ store }: Brain, { taskId, findings }: WorkflowStep): string | undefined {
  if (taskId === null) return undefined
  const failed = failedItems(store.groupHandoffs.get(taskId)?.result?.items ?? [])
  if (failed.length > 0) return words.returned(failed)
  // What a review found was in work that had come to its end.
  return findings ? undefined : words.again
}

function newTask(brain: Brain, workflow: GroupWorkflow, step: WorkflowStep): string {
  const { stepId, ownerBotId, taskId: before } = step
  const { store } = brain
  const { groupId, budgetRootRunId, cycleId, source } = workflow
  const { title, task, deliverables, acceptance } = definitionOf(workflow, stepId)
  const createdByBotId = store.groups.get(groupId)?.coordinatorBotId ?? workflow.coordinatorBotId
  const { id: taskId, threadConversationId: topicId } = store.groupTasks.create({ groupId, title, instructions: taskText(task), assigneeBotId: ownerBotId, createdByBotId })
  enterCopy(brain, workflow, step, taskId, topicId)
  const folder = workplaceOf(brain, { bot: { id: ownerBotId }, topicId }).primary
  store.groupTasks.bindSource(taskId, source.kind === 'dynamic' ? source.originRunId : budgetRootRunId)
  store.groupTasks.bindCycle(taskId, cycleId)
  const spec: HandoffSpec = {
    workflowStep: { workflowRunId: workflow.id, stepId }, workflow: null, files: deliverables.map(({ path }) => path), form: null, condition: null,
    deliverables, acceptance, deliveryLocation: { workspaceRoot: folder, originals: [] },
  }
  const isReturned = before !== null && store.groupHandoffs.get(before)?.state === 'returned'
  store.groupHandoffs.create({ taskId, spec, baseFolder: folder, ...(isReturned && { returnOf: before }) })
  return taskId
}

export const taskText = (task: ReturnType<typeof definitionOf>['task']): string => (typeof task === 'string' ? task : '')

export const failedItems = (items: readonly DeliveryItem[]): DeliveryItem[] => items.filter(({ status }) => status === 'fail')

/** What the steps that it builds on have left. */
const doneBefore = ({ store }: Brain, workflow: GroupWorkflow, { stepId }: WorkflowStep) =>
  definitionOf(workflow, stepId).dependsOn.map((id) => stepOf(workflow, id)).filter(isSettled).map(({ stepId: id, taskId }) => {
    const { title, deliverables } = definitionOf(workflow, id)
    return { title, files: deliverables.map(({ path }) => path), summary: (taskId !== null && store.groupTasks.get(taskId)?.summary) || undefined }
  })

/** Ends the task of an attempt, whose member hears no more of it. */
export function closeTask(brain: Brain, { taskId, ownerBotId }: WorkflowStep, status: 'done' | 'cancelled', summary?: string): void {
  const { store } = brain
  if (taskId === null || !store.groupTasks.get(taskId)) return
  store.groupTasks.finish(taskId, ownerBotId, status, summary)
  store.database.afterCommit(() => tellTask(brain, taskId))
}
