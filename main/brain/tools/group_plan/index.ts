/*
 * Turns the coordinator's proposal into a group plan and pauses the run. The plan service stores
 * the proposal under an id, and that id travels in the pause details, so the pause can be matched
 * with its plan.
 */
import { PlanToolDeclaredObjectSchema } from '#contract/groups/planTool.ts'

import { services as groupPlansOf } from '../../services/groupPlans/index.ts'
import { groupPlans as words } from '../../words/groupPlans.ts'
import { PauseDetails } from '../pause.ts'
import { defineTool } from '../tool.ts'

export const tools = {
  group_plan: defineTool({
    description: 'Propose a plan for your group when a request needs several members or steps that build on each other. The person confirms it, and the program then lets the members work, checks their files and has reviews mended. Give each step one owner, a task that is complete in itself, the files that it leaves behind and how those are checked. Steps that do not depend on each other run at the same time, so let them write different files. For a review, give another member a step with a report that is checked for a "verdict". For a small request assign a task instead, or do it yourself.',
    schema: PlanToolDeclaredObjectSchema,
    attributes: { readOnly: false },
    // The same condition as for assign_task: a coordinator that is itself working on a task can't
    // open a plan.
    suits: ({ group, cause }) => group?.isCoordinator === true && !cause?.taskId,
  }, (brain, run) => async (proposal) => {
    const { id: groupPlanId } = groupPlansOf(brain).propose(run, proposal)
    // The text is what the model reads; the PauseDetails instance beside it marks the result as a
    // pause at a checkpoint.
    return { content: [{ type: 'text', text: words.proposed }], details: new PauseDetails({ reason: 'checkpoint', summary: words.handedOver, groupPlanId }) }
  }),
}
