/*
 * Keeps one JSON text of hook settings for each Bot in the table `bot_hooks`. Writing validates
 * strictly and throws before anything is stored, while reading never fails on the stored text:
 * what can't be read counts as no setting.
 */
import { type BotHooksConfig, BotHooksConfigSchema } from '#contract/bots/hooks.ts'

import { insertRow, now, readJson } from '../base/rows.ts'
import type { Store } from '../store.ts'

/**
 * Stands in for a missing row, damaged JSON and a config that the schema rejects alike. The same
 * object is handed to every such caller, so it must not be changed in place.
 */
const none: BotHooksConfig = { formatOnWrite: false, formatCommand: '', notifyOnCompletion: false }

/** What happens by itself when a Bot works. */
export class BotHooksRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(botId: string): BotHooksConfig {
    const row = this.#store.database.get<{ config: string }>('SELECT config FROM bot_hooks WHERE bot_id = ?', botId)
    return readJson(BotHooksConfigSchema, row?.config) ?? none
  }

  set(botId: string, config: BotHooksConfig): void {
    const row = { botId, config: JSON.stringify(BotHooksConfigSchema.parse(config)), updatedAt: now() }
    insertRow(this.#store.database, 'bot_hooks', row, 'ON CONFLICT (bot_id) DO UPDATE SET config = excluded.config, updated_at = excluded.updated_at')
  }
}
