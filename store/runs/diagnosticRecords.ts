import { type DiagnosticRun, DiagnosticRunSchema, type DiagnosticTool, DiagnosticToolSchema } from '#contract/runtime/diagnostics.ts'

import type { Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

const maxRuns = 50
const maxTools = 200

/** Reasons and codes that another program chose could hold anything, and are left out then. */
const ownCode = (value: unknown): unknown => (typeof value === 'string' && /^[a-z][a-z0-9_]{0,79}$/.test(value) ? value : null)

/** The latest runs of all Bots as a problem report shows them: without a word that anybody wrote. */
export function diagnosticRuns({ database }: Store): DiagnosticRun[] {
  const rows = database.all<Row>(
    `SELECT id AS runId, status, stop_reason AS stopReason, error_code AS errorCode, created_at AS createdAt, finished_at AS finishedAt,
      (SELECT count(*) FROM tool_calls JOIN messages ON messages.id = message_id WHERE messages.run_id = runs.id) AS toolCallCount
    FROM runs ORDER BY rowid DESC LIMIT ${maxRuns}`,
  )
  return rows.map(({ stopReason, errorCode, ...run }) => DiagnosticRunSchema.parse({
    ...run, stopReason: ownCode(stopReason), errorCode: ownCode(errorCode), zeroToolCalls: run.toolCallCount === 0, unfinishedTodoCount: null,
  }))
}

export function diagnosticTools({ database }: Store): DiagnosticTool[] {
  const rows = database.all<Row>(
    `SELECT messages.run_id AS runId, tool, tool_calls.status, denial_reason AS errorCode, duration_ms AS durationMs, tool_calls.created_at AS createdAt
    FROM tool_calls JOIN messages ON messages.id = message_id ORDER BY tool_calls.rowid DESC LIMIT ${maxTools}`,
  )
  // A name that a model made up isn't one of ours.
  return rows.flatMap(({ errorCode, ...call }) =>
    DiagnosticToolSchema.safeParse({ ...call, errorCode: ownCode(errorCode), resultCount: null, connectorId: null }).data ?? [])
}
