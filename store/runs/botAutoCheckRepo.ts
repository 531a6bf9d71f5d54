import { IdSchema } from '#contract/common/id.ts'
import {
  AUTO_CHECK_DEFAULT_ROUNDS,
  AutoCheckRoundsSchema,
  type AutoCheckSettings,
  AutoCheckSettingsSchema,
} from '#contract/execution/autoCheck.ts'

import { insertRow, now } from '../base/rows.ts'
import type { Store } from '../store.ts'

/** Whether a Bot's changes are checked by themselves, and how often it may mend what a check finds. */
export class BotAutoCheckRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(botId: string): AutoCheckSettings | undefined {
    const row = this.#database.get<{ enabled: number | null; rounds: number | null }>(
      'SELECT enabled, rounds FROM bots LEFT JOIN bot_auto_check ON bot_id = bots.id WHERE bots.id = ?',
      IdSchema.parse(botId),
    )
    if (!row) return undefined
    const { enabled, rounds } = row
    return AutoCheckSettingsSchema.parse({
      botId,
      enabled: enabled === 1,
      rounds: rounds ?? AUTO_CHECK_DEFAULT_ROUNDS,
      stored: enabled !== null,
    })
  }

  /** What the person chose; what isn't given stays. */
  set(botId: string, { enabled, rounds }: { enabled?: boolean; rounds?: number }): AutoCheckSettings | undefined {
    insertRow(
      this.#database,
      'bot_auto_check',
      { botId: IdSchema.parse(botId), enabled, rounds: AutoCheckRoundsSchema.optional().parse(rounds), updatedAt: now() },
      `ON CONFLICT (bot_id) DO UPDATE SET enabled = coalesce(excluded.enabled, enabled),
        rounds = coalesce(excluded.rounds, rounds), updated_at = excluded.updated_at`,
    )
    return this.get(botId)
  }

  /** What the Bot's role brings along; false when the person has chosen already, and the choice stays. */
  setDefault(botId: string, enabled: boolean): boolean {
    return insertRow(
      this.#database,
      'bot_auto_check',
      { botId: IdSchema.parse(botId), enabled, updatedAt: now() },
      `ON CONFLICT (bot_id) DO UPDATE SET enabled = excluded.enabled, updated_at = excluded.updated_at
        WHERE bot_auto_check.enabled IS NULL`,
    )
  }

  get #database() {
    return this.#store.database
  }
}
