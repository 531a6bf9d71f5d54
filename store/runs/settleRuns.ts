import { RUN_INTERRUPTED } from '#contract/runs/run.ts'

import { columns, now } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { endReplies } from './runReply.ts'
import { KEPT_QUEUED, unfinished } from './runRow.ts'

export interface InterruptedRun {
  id: string
  botId: string
  conversationId: string
}

const identity = columns('id', 'botId', 'conversationId')

/**
 * Ends the runs that an earlier process left unfinished. One that had started may have had effects: it is never repeated
 * and goes on only when the person asks. One that was still queued is dropped, unless it is kept for another try.
 * Routine runs are resumed in their own way and stay as they are.
 */
export function recoverRuns(store: Store): InterruptedRun[] {
  const { database } = store
  return database.transaction(() => {
    const at = now()
    const find = (where: string): InterruptedRun[] =>
      database.all(`SELECT ${identity} FROM runs WHERE ${unfinished} AND kind <> 'routine' AND ${where} ORDER BY +rowid`)
    const started = find("status <> 'queued'")
    const dropped = find(`status = 'queued' AND NOT ${KEPT_QUEUED}`)

    for (const run of started) endRun(store, run, { runReason: RUN_INTERRUPTED, replyReason: RUN_INTERRUPTED, at })
    for (const run of dropped) endRun(store, run, { runReason: 'restart', replyReason: 'aborted', at })
    return started
  })
}

function endRun(
  store: Store,
  { id, conversationId }: InterruptedRun,
  { runReason, replyReason, at }: { runReason: string; replyReason: string; at: string },
): void {
  const outcome = { status: 'aborted', stopReason: runReason, errorCode: 'aborted' } as const
  endReplies(store, { ...outcome, stopReason: replyReason, at }, 'id = (SELECT message_id FROM runs WHERE id = ?)', id)
  store.database.run(
    "UPDATE runs SET status = 'aborted', stop_reason = ?, error_code = 'aborted', finished_at = ? WHERE id = ?",
    runReason,
    at,
    id,
  )
  store.runs.recordStop(id, { code: 'restart' })
  store.runEvents.append({ runId: id, conversationId, kind: 'run.finished', at, payload: outcome })
  const run = store.runs.get(id)
  if (run) store.runs.appendMessageFinalized(run, at)
}

/** For runs that ended through the normal stop because the program shut down; a run that the person stopped stays so. */
export function markInterrupted({ database, runEvents }: Store, ids: readonly string[]): InterruptedRun[] {
  if (ids.length === 0) return []
  return database.transaction(() =>
    ids.flatMap((runId) => {
      const run = database.get<InterruptedRun>(
        `UPDATE runs SET stop_reason = ?
        WHERE id = ? AND status = 'aborted' AND kind <> 'routine' AND stop_reason IS NOT 'user_stopped'
        RETURNING ${identity}`,
        RUN_INTERRUPTED,
        runId,
      )
      if (!run) return []
      database.run(
        `UPDATE messages SET usage = json_set(coalesce(usage, '{}'), '$.stopReason', ?)
        WHERE id = (SELECT message_id FROM runs WHERE id = ?) AND status = 'aborted'`,
        RUN_INTERRUPTED,
        runId,
      )
      const payload = { status: 'aborted', stopReason: RUN_INTERRUPTED }
      runEvents.append({ runId, conversationId: run.conversationId, kind: 'run.interrupted', payload })
      return [run]
    }),
  )
}
