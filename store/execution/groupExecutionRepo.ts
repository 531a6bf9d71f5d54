/*
 * Keeps one JSON setting for each group that says how its runs execute, and sums what those runs
 * have used. `set` reads through `get`, compares versions and writes in one transaction, so of two
 * writers that saw the same version only the first succeeds. Usage isn't part of the setting:
 * `usage` works it out on each call from the budget snapshots of the group's runs.
 */
import { type GroupExecutionSettings, GroupExecutionSettingsSchema, type GroupExecutionUsage } from '#contract/groups/executionMethods.ts'
import { DEFAULT_EXECUTION_LIMITS } from '#contract/execution/limits.ts'

import { readFields } from '../base/readable.ts'
import { now, readText } from '../base/rows.ts'
import { readSetting, writeSetting } from '../settings/settingRows.ts'
import type { Store } from '../store.ts'

/** Also what the removal of groups deletes by. */
export const groupExecutionKey = (groupId: string): string => `execution:group:${groupId}`

/**
 * Version 0 means that nothing is stored yet, so a first write has to expect 0 and stores version
 * 1.
 */
const defaults = { mode: 'execute', limits: DEFAULT_EXECUTION_LIMITS, version: 0, updatedAt: null } as const

/** How all runs of a group work, and what they have used. */
export class GroupExecutionRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(groupId: string): GroupExecutionSettings {
    const stored = readSetting(this.#store.database, groupExecutionKey(groupId))
    if (stored === undefined) return { groupId, ...defaults }
    // Defaults come first to fill fields that the stored JSON lacks; `groupId` comes last so that
    // the argument wins over the JSON.
    return readFields(GroupExecutionSettingsSchema, { ...defaults, ...Object(readText(stored)), groupId }, defaults, (field) =>
      this.#store.passedOver(`execution:group.${field}`))
  }

  /** Nothing when the settings have changed since the version that the writer saw. */
  set(groupId: string, expectedVersion: number, change: Partial<Pick<GroupExecutionSettings, 'mode' | 'limits'>>): GroupExecutionSettings | undefined {
    const { database } = this.#store
    return database.transaction(() => {
      const current = this.get(groupId)
      if (current.version !== expectedVersion) return undefined
      // Parsing comes before the write, so a change that the schema rejects throws and nothing is
      // stored.
      const settings = GroupExecutionSettingsSchema.parse({ ...current, ...change, version: expectedVersion + 1, updatedAt: now() })
      writeSetting(database, groupExecutionKey(groupId), JSON.stringify(settings))
      return settings
    })
  }

  /** Of a topic with the threads under it, or of one cycle of its work. */
  usage(groupId: string, conversationId: string, cycleId: string | null): GroupExecutionUsage {
    // A sum over no rows is NULL, which coalesce turns into 0. The name goes into the SQL text
    // unescaped, so it must come from a constant such as SUMMED.
    const field = (name: string): string => `coalesce(sum(snapshot_json ->> '$.${name}'), 0) AS ${name}`
    // A null cycle matches runs of any cycle. Depth is a maximum, not a sum: roots with depths 2
    // and 4 give 4.
    const row = this.#store.database.get<{ rootCount: number } & GroupExecutionUsage['totals']>(
      `SELECT count(*) AS rootCount, ${SUMMED.map(field).join(', ')}, coalesce(max(snapshot_json ->> '$.maxDepth'), 0) AS maxDepth,
        count(snapshot_json ->> '$.exhaustedReason') AS exhaustedRoots,
        count(*) FILTER (WHERE snapshot_json ->> '$.exhaustedReason' = 'repeated_operation') AS repeatedRoots
      FROM runs JOIN execution_budgets ON root_run_id = runs.id
      WHERE group_id = ?1 AND (?3 IS NULL OR cycle_id = ?3)
        AND conversation_id IN (SELECT id FROM conversations WHERE id = ?2 OR thread_of = ?2)`,
      groupId,
      conversationId,
      cycleId,
    )
    if (!row) throw new Error('An aggregate always has a row')
    const { rootCount, ...totals } = row
    return { groupId, conversationId, cycleId, rootCount, totals }
  }
}

const SUMMED = [
  'activeMillis', 'tools', 'requests', 'childTasks', 'activeChildren', 'observedTokens', 'knownCostUsd', 'unknownUsageRequests', 'unknownCostRequests',
] as const
