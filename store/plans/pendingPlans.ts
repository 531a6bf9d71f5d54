import { hasPlan, hasPlanEvent } from './planMessages.ts'

/**
 * The active main topics of groups, each beside its group and the group's current cycle of work. They are read in this
 * order, since there are few groups and many messages.
 */
const topics = `groups CROSS JOIN group_cycles AS cycle ON cycle.group_id = groups.id
  CROSS JOIN conversations AS topic ON topic.group_id = groups.id AND topic.kind = 'group' AND topic.archived_at IS NULL`

const fields = `messages.id AS id, messages.created_at AS at, messages.id AS messageId,
  groups.id AS groupId, groups.name AS groupName`

const ofCycle = (run: string): string => `${run}.group_id = groups.id AND ${run}.cycle_id = cycle.cycle_id`

/**
 * Plan cards that wait for the person: to be confirmed or changed, for more budget, or for an answer to a hold. Only the
 * newest of a cycle can.
 */
const plans = (ofGroups: string): string => `SELECT ${fields} FROM ${topics}
  CROSS JOIN messages ON messages.bot_id = groups.coordinator_bot_id AND messages.rowid = (
    SELECT card.rowid FROM messages AS card
    WHERE card.conversation_id = topic.id AND ${hasPlan} AND card.usage ->> '$.groupPlan.cycleId' = cycle.cycle_id
    ORDER BY card.rowid DESC LIMIT 1)
  WHERE ${ofGroups} AND groups.paused = 0 AND cycle.limited = 0 AND usage ->> '$.groupPlan.groupId' = groups.id
    AND (
      usage ->> '$.groupPlan.status' IN ('pending', 'ready', 'starting', 'modify')
        AND NOT EXISTS (SELECT 1 FROM group_workflow_runs AS run WHERE run.id = usage ->> '$.groupPlan.id')
        AND (usage ->> '$.groupPlan.replacesWorkflowRunId' IS NULL OR EXISTS (
          SELECT 1 FROM group_workflow_runs AS replaced
          WHERE replaced.id = usage ->> '$.groupPlan.replacesWorkflowRunId' AND ${ofCycle('replaced')}
            AND replaced.status IN ('running', 'waiting')))
      OR usage ->> '$.groupPlan.status' = 'started' AND (
        EXISTS (
          SELECT 1 FROM group_workflow_runs AS run
          WHERE run.id = usage ->> '$.groupPlan.id' AND ${ofCycle('run')} AND run.status = 'failed'
            AND run.workflow_json ->> '$.progress.stoppedReason' = 'cost'
            AND EXISTS (
              SELECT 1 FROM group_workflow_steps AS step WHERE workflow_run_id = run.id AND step.status = 'blocked')
            AND NOT EXISTS (
              SELECT 1 FROM group_workflow_runs AS newer WHERE ${ofCycle('newer')} AND newer.rowid > run.rowid))
        OR EXISTS (
          SELECT 1 FROM group_workflow_runs AS run
          WHERE ${ofCycle('run')} AND run.status IN ('running', 'waiting')
            AND run.workflow_json ->> '$.progress.hold.kind' IS NOT NULL
            AND (run.id = usage ->> '$.groupPlan.id'
              OR run.budget_root_run_id = usage ->> '$.groupPlan.budgetRootRunId'))))`

/** Messages that ask the person to decide on a step of a running plan, or what follows when all attempts are used up. */
const planActions = (ofGroups: string): string => `SELECT ${fields} FROM ${topics}
  CROSS JOIN messages INDEXED BY messages_plan_events
    ON messages.conversation_id = topic.id AND ${hasPlanEvent} AND messages.bot_id = groups.coordinator_bot_id
  WHERE ${ofGroups} AND (
      usage ->> '$.groupWorkflowDecision.state' = 'pending' AND usage ->> '$.groupWorkflowDecision.groupId' = groups.id
      AND EXISTS (
        SELECT 1 FROM group_workflow_runs AS run
        WHERE run.id = usage ->> '$.groupWorkflowDecision.workflowRunId' AND ${ofCycle('run')} AND (
          run.status = 'waiting' AND run.workflow_json ->> '$.manualReviewMessageId' = messages.id
          OR run.status IN ('running', 'waiting') AND EXISTS (
            SELECT 1 FROM group_workflow_steps AS step
            WHERE step.workflow_run_id = run.id AND step.step_id = usage ->> '$.groupWorkflowDecision.stepId'
              AND step.decision_message_id = messages.id AND step.status = 'blocked')))
    OR usage ->> '$.groupPlanLimit.groupId' = groups.id AND usage ->> '$.groupPlanLimit.cycleId' = cycle.cycle_id
      AND EXISTS (
        SELECT 1 FROM settings AS attempts
        WHERE attempts.key = 'group-plan-attempts:' || groups.id AND attempts.value ->> '$.cycleId' = cycle.cycle_id
          AND attempts.value ->> '$.status' = 'waiting' AND attempts.value ->> '$.messageId' = messages.id))`

export const pendingPlanRows = plans('TRUE')
export const pendingPlanActionRows = planActions('TRUE')

/** The condition that something of the group waits for the person. */
export const waitsForPlan = (groupId: string): string =>
  `(EXISTS (${plans(`groups.id = ${groupId}`)}) OR EXISTS (${planActions(`groups.id = ${groupId}`)}))`
