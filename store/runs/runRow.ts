import { type Run, RunSchema } from '#contract/runs/run.ts'

import { columnsOf, parseJson, type Row } from '../base/rows.ts'

export const runColumns = columnsOf(
  'runs',
  'id',
  'botId',
  'conversationId',
  'groupId',
  'kind',
  'status',
  'messageId',
  'userMessageId',
  'taskId',
  'cycleId',
  'automatic',
  'parentRunId',
  'afterRunId',
  'ancestry',
  'triggerKey',
  'sessionFile',
  'stopReason',
  'errorCode',
  'createdAt',
  'startedAt',
  'finishedAt',
)

export function parseRun(row: Row): Run {
  return RunSchema.parse({ ...row, automatic: row.automatic === 1, ancestry: parseJson(row.ancestry) })
}

/** Written as in the index of the runs that aren't final, so that it serves the query however many others there are. */
export const unfinished = "status IN ('queued', 'running', 'waiting', 'stopping')"

/**
 * A workflow that the person started in a private chat and that was still queued when the program ended: it had no effect
 * yet, so it is published again instead of being dropped.
 */
export const KEPT_QUEUED = `(runs.status = 'queued' AND runs.kind = 'chat' AND runs.group_id IS NULL AND runs.automatic = 0
  AND runs.task_id IS NULL AND EXISTS (
    SELECT 1 FROM run_recovery
    WHERE run_recovery.run_id = runs.id AND run_recovery.workflow_json IS NOT NULL AND run_recovery.resumed_from IS NULL))`
