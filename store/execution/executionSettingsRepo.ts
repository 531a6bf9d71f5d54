import { DEFAULT_EXECUTION_LIMITS, type ExecutionScope, type ExecutionSettings, ExecutionSettingsSchema } from '#contract/execution/limits.ts'

import { readFields } from '../base/readable.ts'
import { columns, insertRow, now, readText, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

const defaults = { mode: 'execute', limits: DEFAULT_EXECUTION_LIMITS } as const

/** Whether a Bot carries out or only plans what it is asked for in a topic, and how much it may use. */
export class ExecutionSettingsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get({ botId, conversationId }: ExecutionScope): ExecutionSettings {
    const row = this.#store.database.get<Row>(
      `SELECT ${columns('mode', 'limitsJson', 'version', 'updatedAt')} FROM execution_settings WHERE conversation_id = ? AND bot_id = ?`,
      conversationId,
      botId,
    )
    if (!row) return { botId, conversationId, ...defaults, version: 0, updatedAt: null }
    const { limitsJson, ...settings } = row
    return readFields(ExecutionSettingsSchema, { botId, conversationId, ...settings, limits: readText(limitsJson) }, defaults, (field) =>
      this.#store.passedOver(`execution_settings.${field}`),
    )
  }

  /** What holds for the Bot's runs in a topic: a group has one setting for all of its runs. */
  forRuns(scope: ExecutionScope): Pick<ExecutionSettings, 'mode' | 'limits' | 'version'> {
    const groupId = this.#store.topics.get(scope.conversationId)?.groupId
    return groupId ? this.#store.groupExecution.get(groupId) : this.get(scope)
  }

  /** Nothing when the settings have changed since the version that the writer saw. */
  set(
    { botId, conversationId }: ExecutionScope,
    expectedVersion: number,
    change: Partial<Pick<ExecutionSettings, 'mode' | 'limits'>>,
  ): ExecutionSettings | undefined {
    return this.#store.database.transaction(() => {
      const current = this.get({ botId, conversationId })
      if (current.version !== expectedVersion) return undefined
      const { mode = current.mode, limits = current.limits } = change
      const settings = ExecutionSettingsSchema.parse({ ...current, mode, limits, version: expectedVersion + 1, updatedAt: now() })
      const { version, updatedAt } = settings
      insertRow(
        this.#store.database,
        'execution_settings',
        { conversationId, botId, mode, limitsJson: JSON.stringify(settings.limits), version, updatedAt },
        `ON CONFLICT DO UPDATE SET mode = excluded.mode, limits_json = excluded.limits_json, version = excluded.version, updated_at = excluded.updated_at`,
      )
      return settings
    })
  }
}
