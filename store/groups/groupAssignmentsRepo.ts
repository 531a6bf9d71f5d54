/*
 * Tracks which handed-out tasks still have an end to report, through one column, told_run_id, that
 * is null until then. A task enters with add, untold lists those with a null, told fills in the
 * run that was informed, and reopen clears it again. Open tasks are listed too, so the caller must
 * look at the status and the runs.
 */
import { insertRow } from '../base/rows.ts'
import type { Store } from '../store.ts'

/** A task whose coordinator has yet to hear how it ended. */
export interface Assignment {
  taskId: string
  groupId: string
  topicId: string
  assigneeBotId: string
  status: 'open' | 'done' | 'cancelled'
  /**
   * True while a run of the task by any Bot is unfinished, whereas the run below is the assignee's
   * own.
   */
  isWorking: boolean
  /** How the member's latest run ended. */
  runId: string | null
  runStatus: 'done' | 'error' | 'aborted' | null
  stopReason: string | null
}

/** The tasks that coordinators gave out themselves. */
export class GroupAssignmentsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  add(taskId: string): void {
    insertRow(this.#store.database, 'group_assignments', { taskId })
  }

  has(taskId: string): boolean {
    return this.#store.database.get('SELECT 1 FROM group_assignments WHERE task_id = ?', taskId) !== undefined
  }

  told(taskIds: readonly string[], runId: string): void {
    // The ids travel as one JSON array, so a single statement serves a list of any length, and an
    // empty one changes nothing.
    this.#store.database.run(
      'UPDATE group_assignments SET told_run_id = ? WHERE task_id IN (SELECT value FROM json_each(?))', runId, JSON.stringify(taskIds))
  }

  /** Its end, which was told already, comes again. */
  reopen(taskId: string): void {
    this.#store.database.run('UPDATE group_assignments SET told_run_id = NULL WHERE task_id = ?', taskId)
  }

  /** Of one group or of all. */
  untold(groupId: string | null = null): Assignment[] {
    // SQLite refuses the query if the named index is missing. Runs created at the same time are
    // told apart by rowid, and a task without a run keeps its row with nulls.
    const rows = this.#store.database.all<Omit<Assignment, 'isWorking'> & { isWorking: number }>(
      `SELECT task.id AS taskId, task.group_id AS groupId, topic_conversation_id AS topicId, assignee_bot_id AS assigneeBotId, task.status,
        EXISTS (SELECT 1 FROM runs WHERE task_id = task.id AND finished_at IS NULL) AS isWorking,
        latest.id AS runId, latest.status AS runStatus, latest.stop_reason AS stopReason
      FROM group_assignments AS assignment INDEXED BY group_assignments_untold
      JOIN group_tasks AS task ON task.id = assignment.task_id
      LEFT JOIN runs AS latest ON latest.id = (
        SELECT id FROM runs WHERE task_id = task.id AND bot_id = task.assignee_bot_id ORDER BY created_at DESC, rowid DESC LIMIT 1)
      WHERE told_run_id IS NULL AND (?1 IS NULL OR task.group_id = ?1)
      ORDER BY task.created_at, task.id`,
      groupId,
    )
    return rows.map((row) => ({ ...row, isWorking: row.isWorking === 1 }))
  }
}
