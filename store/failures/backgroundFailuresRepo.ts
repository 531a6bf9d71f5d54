/*
 * Counts how often in a row background work has failed, with one row for each task, subject and
 * reason. `failed` starts or raises a streak, while `succeeded` and `clear` delete rows, so that
 * the next failure starts at 1. The inbox selects rows by their streak and then asks `get` for the
 * details by id.
 */
import { randomUUID } from 'node:crypto'

import { type BackgroundFailure, BackgroundFailureSchema } from '#contract/inbox/backgroundFailure.ts'

import { columns, defined, insertRow, now, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

export type FailedTask = Pick<BackgroundFailure, 'task' | 'subject' | 'reasonCode'>

/** How often in a row work in the background has failed for one reason. */
export class BackgroundFailuresRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  failed({ task, subject, reasonCode }: FailedTask, subjectName?: string): void {
    const at = now()
    // The id, the streak of 1 and `firstFailedAt` count only for a new row. On a conflict the
    // stored id and first time stay, so an inbox item keeps its identity while its streak grows.
    const row = { id: randomUUID(), task, subject, subjectName, reasonCode, streak: 1, firstFailedAt: at, lastFailedAt: at }
    insertRow(
      this.#store.database,
      'background_failures',
      row,
      `ON CONFLICT (task, subject, reason_code) DO UPDATE
        SET streak = streak + 1, subject_name = excluded.subject_name, last_failed_at = excluded.last_failed_at`,
    )
  }

  /** It went well again. */
  succeeded({ task, subject }: Omit<FailedTask, 'reasonCode'>): boolean {
    // Success ends the streaks of all reasons for this subject, whereas `clear` ends just one.
    return this.#store.database.run('DELETE FROM background_failures WHERE task = ? AND subject = ?', task, subject) > 0
  }

  /** Counts anew; false when there was nothing to count. */
  clear({ task, subject, reasonCode }: FailedTask): boolean {
    return this.#store.database.run('DELETE FROM background_failures WHERE task = ? AND subject = ? AND reason_code = ?', task, subject, reasonCode) > 0
  }

  /** What went wrong last with a task, for one of its subjects or any. */
  latest(task: FailedTask['task'], subject?: string): Pick<BackgroundFailure, 'reasonCode' | 'streak'> | undefined {
    const sql = `SELECT reason_code AS reasonCode, streak FROM background_failures
      WHERE task = ?1 AND (?2 IS NULL OR subject = ?2) ORDER BY last_failed_at DESC LIMIT 1`
    // A missing subject is bound as NULL, which switches the subject filter off.
    return this.#store.database.get(sql, task, subject ?? null)
  }

  get(id: string): BackgroundFailure | undefined {
    const fields = columns('task', 'subject', 'subjectName', 'reasonCode', 'streak', 'firstFailedAt', 'lastFailedAt')
    const row = this.#store.database.get<Row>(`SELECT ${fields} FROM background_failures WHERE id = ?`, id)
    return row && BackgroundFailureSchema.parse(defined({ ...row, subjectName: row.subjectName ?? undefined }))
  }
}
