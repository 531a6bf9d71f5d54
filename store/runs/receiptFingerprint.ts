import type { Database } from '../base/database.ts'

const count = (from: string): string => `(SELECT count(*) FROM ${from})`
/** How many rows there are and when the last of them changed. */
const tally = (time: string, from: string): string => `(SELECT count(*) || ':' || coalesce(max(${time}), '') FROM ${from})`

const approximate = `'{"engine":"tree-sitter","approximate":true}'`

/** In the order of the fingerprint. Every part finds its rows by an index, since each request for a receipt asks. */
const parts = [
  'run.status',
  count('audit_log WHERE run_id = run.id'),
  `(SELECT count(*) || ':' || coalesce(max(finished_at), '') || ':' || count(*) FILTER (WHERE code_analysis = ${approximate})
    FROM messages JOIN tool_calls ON message_id = messages.id WHERE messages.run_id = run.id)`,
  count('run_file_changes WHERE run_id = run.id'),
  tally('updated_at', 'file_checkpoints JOIN file_restore_operations ON checkpoint_id = file_checkpoints.id WHERE run_id = run.id'),
  tally('resolved_at', 'approvals WHERE run_id = run.id'),
  '(SELECT updated_at FROM execution_budgets WHERE root_run_id = ?2)',
  count('delivery_evidence WHERE root_run_id = ?2'),
  tally('updated_at', 'task_instances WHERE root_run_id = ?2'),
  '(SELECT version FROM execution_todo WHERE conversation_id = run.conversation_id AND bot_id = run.bot_id)',
  tally('updated_at', "tool_executions WHERE run_id = run.id AND state IN ('started', 'unknown')"),
  `EXISTS (SELECT 1 FROM runs AS later
    WHERE later.conversation_id = run.conversation_id AND later.bot_id = run.bot_id AND later.rowid > run.rowid)`,
]

/** Changes whenever a record that the run's receipt is made of does. */
export function receiptFingerprint(database: Database, runId: string, rootRunId: string): string | undefined {
  const sql = `SELECT ${parts.map((part, index) => `${part} AS part${index}`).join(', ')} FROM runs AS run WHERE id = ?1`
  const row = database.get(sql, runId, rootRunId)
  return row && Object.values(row).map((value) => value ?? '').join('|')
}
