import * as z from 'zod'

import { IdSchema } from '#contract/common/id.ts'

import { refuse } from '../base/errors.ts'
import { defaultPageLimit } from '../base/page.ts'
import { removeSetting, writeSetting } from '../settings/settingRows.ts'
import type { Store } from '../store.ts'

/** What of a deleted Bot still lies outside the database. */
const manifestSchema = z.strictObject({
  sessionFiles: z.array(z.string()),
  attachmentPaths: z.array(z.string()),
})
export type BotCleanupManifest = z.infer<typeof manifestSchema>

const jobSchema = z.strictObject({ botId: IdSchema, manifest: manifestSchema })
export type BotCleanupJob = z.infer<typeof jobSchema>

const prefix = 'bot-cleanup:'

/** The queue of deleted Bots whose files are still to be deleted. */
export class BotCleanupRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  enqueue(botId: string, manifest: BotCleanupManifest): void {
    const job = jobSchema.parse({ botId, manifest })
    const { database } = this.#store
    database.transaction(() => {
      writeSetting(database, prefix + botId, JSON.stringify(job))
      this.#store.memoryUndos.clear(botId)
      removeSetting(database, `bot-hooks:${botId}`)
    })
  }

  /** Jobs in the order of their Bots' ids, from the one after which the last page ended. */
  page(after?: string, limit = defaultPageLimit): BotCleanupJob[] {
    if (after !== undefined) IdSchema.parse(after)
    if (!Number.isInteger(limit) || limit < 1 || limit > 200) refuse('Invalid cleanup page')
    return this.#store.database
      .all<{ value: string }>(
        "SELECT value FROM settings WHERE key > ? AND key < 'bot-cleanup;' ORDER BY key LIMIT ?",
        prefix + (after ?? ''),
        limit,
      )
      .map(({ value }) => jobSchema.parse(JSON.parse(value)))
  }

  complete(botId: string): void {
    removeSetting(this.#store.database, prefix + botId)
  }
}
