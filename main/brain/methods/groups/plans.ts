/*
 * Passes decisions about a group's plan to the plan service and turns the workflows it returns
 * into what a client shows. Progress, stop and choose share one conversion, so they answer in the
 * same shape.
 */
import type { GroupWorkflow } from '#store/plans/groupWorkflowsRepo.ts'

import { services as groupPlansOf } from '../../services/groupPlans/index.ts'
import { progressOf } from '../../services/groupPlans/progress.ts'
import { templateOf } from '../../services/groupPlans/template.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const plans = groupPlansOf(brain)
  const shown = (workflow: GroupWorkflow) => progressOf(brain.store, workflow)
  return {
    'groups.plan.current': ({ groupId }) => {
      const plan = plans.current(groupId)
      // Null means that the group has no current plan.
      return plan ? { messageId: plan.message.id, card: plan.card } : null
    },
    'groups.plan.resolve': ({ groupId, messageId, decision }) => plans.resolve(groupId, messageId, decision),
    'groups.plan.progress': ({ groupId, workflowRunId }) => shown(plans.progress(groupId, workflowRunId)),
    'groups.plan.stop': async ({ groupId, workflowRunId }) => shown(await plans.stop(groupId, workflowRunId)),
    'groups.plan.choose': async ({ groupId, workflowRunId, choice }) => {
      const { workflow, newPlanGoal } = await plans.choose(groupId, workflowRunId, choice)
      // The goal for a new plan is added just when the choice produced one, so its absence tells
      // the client there is none.
      return { ...shown(workflow), ...(newPlanGoal !== undefined && { newPlanGoal }) }
    },
    'groups.plan.template': ({ groupId, workflowRunId }) => ({ document: templateOf(plans.progress(groupId, workflowRunId)) }),
    'groups.workflow.resolve': async ({ confirmed: _confirmed, ...decision }) => {
      // The confirmation is dropped here, and the service receives the decision without it.
      await plans.workflows.resolve(decision)
      return { ok: true }
    },
  }
})
