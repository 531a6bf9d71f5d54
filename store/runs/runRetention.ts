import type { Store } from '../store.ts'

/** Few enough to be removed while others wait. */
const STEP_RUNS = 50

/** Runs that ended long ago and that nobody waits for any more. */
const isOld = `finished_at IS NOT NULL AND finished_at < ?1 AND sealed = 1
  AND NOT EXISTS (SELECT 1 FROM approvals WHERE approvals.run_id = runs.id AND approvals.status = 'pending')
  AND NOT EXISTS (SELECT 1 FROM task_instances WHERE root_run_id = runs.id AND task_instances.status IN ('queued', 'running', 'stopping'))`

/** What a removal of old runs would take; paths are relative to the data folder. */
export function oldRuns({ database }: Store, before: string, maxFiles: number): { runs: number; sessionFiles: string[]; resultFiles: string[] } {
  const runs = database.get<{ count: number }>(`SELECT count(*) AS count FROM runs WHERE ${isOld}`, before)?.count ?? 0
  const paths = (sql: string): string[] => database.all<{ path: string }>(`${sql} LIMIT ?2`, before, maxFiles).map(({ path }) => path)
  return {
    runs,
    // A session stays as long as one of its runs does.
    sessionFiles: paths(`SELECT session_file AS path FROM runs WHERE session_file IS NOT NULL GROUP BY session_file HAVING min(${isOld}) = 1`),
    resultFiles: paths(`SELECT payload ->> '$.result.path' AS path FROM run_events
      WHERE kind = 'tool.result' AND payload ->> '$.result.path' IS NOT NULL AND run_id IN (SELECT id FROM runs WHERE ${isOld})`),
  }
}

export interface RemovedRuns {
  readonly runs: number
  readonly events: number
  readonly executions: number
}

/** Removes the next old runs with all that hangs on them; nothing is left when none were removed. */
export function removeOldRuns({ database, removedFiles }: Store, before: string): RemovedRuns {
  return database.transaction(() => {
    const ids = JSON.stringify(database.all<{ id: string }>(`SELECT id FROM runs WHERE ${isOld} LIMIT ${STEP_RUNS}`, before).map(({ id }) => id))
    const count = (table: string): number =>
      database.get<{ count: number }>(`SELECT count(*) AS count FROM ${table} WHERE run_id IN (SELECT value FROM json_each(?))`, ids)?.count ?? 0
    const [events, executions] = [count('run_events'), count('tool_executions')]
    const runs = database.run('DELETE FROM runs WHERE id IN (SELECT value FROM json_each(?))', ids)
    removedFiles.deleteAfterCommit()
    return { runs, events, executions }
  })
}
