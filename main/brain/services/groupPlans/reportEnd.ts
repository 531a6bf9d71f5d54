/*
 * Condenses each step of an ended plan into its files, owner, summary and open objections, and
 * gives that to the group's coordinator as new work. The same summary decides whether the outcome
 * is told as completed or incomplete. A failure to hand over the work is logged and goes no
 * further, so the caller's own change stands.
 */
import type { GroupWorkflow } from '#store/plans/groupWorkflowsRepo.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import { groupPlans as words } from '../../words/groupPlans.ts'
import { services as groupsOf } from '../groups/index.ts'
import { definitionOf, isObjecting } from './steps.ts'

/** Lets the coordinator tell the person what came of a plan. */
export function reportEnd(brain: Brain, workflow: GroupWorkflow): void {
  const { store } = brain
  const { id: workflowRunId, groupId, cycleId, topicId, name, budgetRootRunId } = workflow
  const steps = workflow.steps.map((step) => {
    const { title, deliverables } = definitionOf(workflow, step.stepId)
    // The empty object leaves out the plan's takesFindings, so findings taken that way are still
    // told here. Only a resolution on the step itself silences them.
    return {
      title, files: deliverables.map(({ path }) => path), owner: store.bots.get(step.ownerBotId)?.name ?? '', isSkipped: step.status === 'skipped',
      summary: (step.taskId !== null && store.groupTasks.get(step.taskId)?.summary) || undefined,
      objections: isObjecting({}, step) ? step.verdict?.failures ?? [] : [],
    }
  })
  // One skipped step is enough for an incomplete outcome, even if all the others passed.
  const isWhole = steps.every(({ isSkipped, objections }) => !isSkipped && objections.length === 0)
  const botId = store.groups.get(groupId)?.coordinatorBotId
  if (botId === undefined) return
  try {
    // The trigger key is built from the plan's id alone, so telling the same plan again carries
    // the same key.
    groupsOf(brain).work({
      groupId, botId, topicId, input: words.ended(name, steps),
      cause: { parentRunId: budgetRootRunId, cycleId, triggerKey: `plan:${workflowRunId}` },
      usage: { groupPlanDone: { workflowRunId }, groupPlanConclusion: { workflowRunId, cycleId, outcome: isWhole ? 'completed' : 'incomplete' } },
    })
  } catch (error) {
    // The card says that the plan has ended, too.
    logFault(brain, { module: 'groupPlans', event: 'end_not_told', workflowRunId }, error)
  }
}
