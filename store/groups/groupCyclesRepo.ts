import { randomUUID } from 'node:crypto'

import { type GroupCycle, GroupCycleSchema } from '#contract/groups/cycle.ts'
import { HANDOFF_LIMIT } from '#contract/groups/handoff.ts'

import { columns, defined, insertRow, now, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

const cycleColumns = columns('cycleId', 'rounds', 'limited', 'handoffs', 'roundLimitId')

/** How much the Bots of each group did by themselves since the person last asked for something. */
export class GroupCyclesRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(groupId: string): GroupCycle | undefined {
    const row = this.#database.get<Row>(`SELECT ${cycleColumns} FROM group_cycles WHERE group_id = ?`, groupId)
    return row && GroupCycleSchema.parse(defined({ ...row, limited: row.limited === 1, roundLimitId: row.roundLimitId ?? undefined }))
  }

  /** The person asked for something, and all counts begin anew. What is said during a plan belongs to it. */
  begin(groupId: string): string {
    const planned = this.#database.get<{ cycleId: string }>(
      `SELECT cycle_id AS cycleId FROM group_cycles AS cycle WHERE group_id = ? AND EXISTS (
        SELECT 1 FROM group_workflow_runs AS plan
        WHERE plan.group_id = cycle.group_id AND plan.cycle_id = cycle.cycle_id AND plan.status IN ('running', 'waiting'))`,
      groupId,
    )
    const cycleId = planned?.cycleId ?? randomUUID()
    insertRow(this.#database, 'group_cycles', { groupId, cycleId, updatedAt: now() }, `ON CONFLICT (group_id) DO UPDATE SET
      cycle_id = excluded.cycle_id, updated_at = excluded.updated_at, limited = 0, rounds = 0, handoffs = 0, round_limit_id = NULL`)
    return cycleId
  }

  /** An earlier cycle goes on. */
  returnTo(groupId: string, cycleId: string): void {
    this.#database.run('UPDATE group_cycles SET cycle_id = ?, updated_at = ? WHERE group_id = ?', cycleId, now(), groupId)
  }

  /** Counts a round; false once the limit is reached, and the group waits for the person from then on. */
  takeRound(groupId: string, limit: number): boolean {
    const taken = this.#database.run('UPDATE group_cycles SET rounds = rounds + 1 WHERE group_id = ? AND limited = 0 AND rounds < ?', groupId, limit)
    if (taken > 0) return true
    this.#database.run('UPDATE group_cycles SET limited = 1, round_limit_id = ? WHERE group_id = ? AND limited = 0', randomUUID(), groupId)
    return false
  }

  takeHandoff(groupId: string): boolean {
    return this.#database.run('UPDATE group_cycles SET handoffs = handoffs + 1 WHERE group_id = ? AND handoffs < ?', groupId, HANDOFF_LIMIT) > 0
  }

  /** The person lets the group go on after this very stop. */
  goOn(groupId: string, roundLimitId: string): boolean {
    const sql = 'UPDATE group_cycles SET limited = 0, rounds = 0, handoffs = 0, round_limit_id = NULL WHERE group_id = ? AND limited = 1 AND round_limit_id = ?'
    return this.#database.run(sql, groupId, roundLimitId) > 0
  }

  get #database() {
    return this.#store.database
  }
}
