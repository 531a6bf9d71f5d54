import * as z from 'zod'

import { IdSchema } from '#contract/common/id.ts'
import { datetime } from '#contract/common/time.ts'
import { type Memory, type MemoryOwner, MemorySchema } from '#contract/memory/memory.ts'

import { now } from '../base/rows.ts'
import { readSetting, removeSetting, removeSettingsBelow } from '../settings/settingRows.ts'
import type { Store } from '../store.ts'

const memorySchema = MemorySchema.extend({ category: MemorySchema.shape.category.default(null) }).nullable()

const undoSchema = z.strictObject({
  /** Null when the change made the memory. */
  before: memorySchema,
  /** Null when the change removed it. */
  after: memorySchema,
  createdAt: datetime,
})
export type MemoryUndo = z.infer<typeof undoSchema>

const maxUndos = 100
const ofBot = "key >= 'memory-undo:' || ?1 || ':' AND key < 'memory-undo:' || ?1 || ';'"
const newestFirst = "ORDER BY value ->> '$.createdAt' DESC, rowid DESC"
/** Written as in the indexes of the memories' owners. */
const isUndo = "key >= 'memory-undo:' AND key < 'memory-undo;'"

/** The last changes that each Bot made to memories, kept among the settings so that the person can take them back. */
export class MemoryUndoRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  key(botId: string, proposalId: string): string {
    return `${prefix(botId)}${IdSchema.parse(proposalId)}`
  }

  get(botId: string, proposalId: string): MemoryUndo | undefined {
    const text = readSetting(this.#database, this.key(botId, proposalId))
    return text === undefined ? undefined : undoSchema.parse(JSON.parse(text))
  }

  /** The newest first. */
  list(botId: string): (MemoryUndo & { proposalId: string })[] {
    return this.#database
      .all<{ key: string; value: string }>(
        `SELECT key, value FROM settings WHERE ${ofBot} ${newestFirst} LIMIT ${maxUndos}`,
        IdSchema.parse(botId),
      )
      .map(({ key, value }) => ({
        ...undoSchema.parse(JSON.parse(value)),
        proposalId: IdSchema.parse(key.slice(prefix(botId).length)),
      }))
  }

  /** A proposal changes a memory once, so a second record for it is refused. */
  set(botId: string, proposalId: string, before: Memory | null, after: Memory | null): void {
    const key = this.key(botId, proposalId)
    const undo = undoSchema.parse({ before, after, createdAt: now() })
    this.#database.transaction(() => {
      this.#database.run('INSERT INTO settings VALUES (?, ?)', key, JSON.stringify(undo))
      const outdated = `SELECT key FROM settings WHERE ${ofBot} ${newestFirst} LIMIT -1 OFFSET ${maxUndos}`
      this.#database.run(`DELETE FROM settings WHERE key IN (${outdated})`, botId)
    })
  }

  remove(botId: string, proposalId: string): void {
    removeSetting(this.#database, this.key(botId, proposalId))
  }

  /** Forgets what any Bot changed of an owner's memories. */
  clearOwner({ scope, ownerId }: MemoryOwner): void {
    for (const memory of ['before', 'after']) {
      const isOwners = `value ->> '$.${memory}.ownerId' = ? AND value ->> '$.${memory}.scope' = ?`
      this.#database.run(`DELETE FROM settings WHERE ${isUndo} AND ${isOwners}`, ownerId, scope)
    }
  }

  clear(botId: string): void {
    removeSettingsBelow(this.#database, prefix(botId))
  }

  get #database() {
    return this.#store.database
  }
}

const prefix = (botId: string): string => `memory-undo:${IdSchema.parse(botId)}:`
