import type { DefaultModel } from '#contract/providers/modelReference.ts'
import { type Settings, SettingsSchema } from '#contract/settings/settings.ts'

import { readFields } from '../base/readable.ts'
import { defined, readText } from '../base/rows.ts'
import { memoryBudgetDayStart } from '../memory/budgetDay.ts'
import { memoryMaintenanceUsage } from '../memory/maintenanceUsage.ts'
import type { Store } from '../store.ts'
import { DEFAULT_SETTINGS, OPTIONAL_KEYS } from './defaults.ts'
import { removeSetting, writeSetting, writeSettingOnce } from './settingRows.ts'

const readKeys = JSON.stringify([...Object.keys(DEFAULT_SETTINGS), ...OPTIONAL_KEYS])

/** The application's settings, one row each, read as one record. */
export class SettingsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** Until a default model was stored, the main Bot's is it; reading stores it, so that it is derived only once. */
  get({ initializeDefaultModel = true } = {}): Settings {
    const rows = this.#database.all<{ key: string; value: string }>(
      'SELECT key, value FROM settings WHERE key IN (SELECT value FROM json_each(?))',
      readKeys,
    )
    const stored: Record<string, unknown> = {}
    for (const { key, value } of rows) {
      const read = readText(value)
      if (read === undefined) this.#store.passedOver(`settings.${key}`)
      else stored[key] = read
    }
    if (!('defaultModel' in stored)) {
      stored.defaultModel = this.#mainBotModel()
      if (initializeDefaultModel) writeSettingOnce(this.#database, 'defaultModel', JSON.stringify(stored.defaultModel))
    }
    const defaults = { ...structuredClone(DEFAULT_SETTINGS), openAtLogin: true }
    return readFields(SettingsSchema, { ...defaults, ...stored }, defaults, (key) => this.#store.passedOver(`settings.${key}`))
  }

  /** Stores the settings that the patch names and gives back all as they are then. */
  set(patch: Partial<Settings>): Settings {
    const changes = defined(SettingsSchema.partial().parse(patch))
    return this.#database.transaction(() => {
      const touchesBudgets = 'memoryDreamCostUsd' in changes || 'memoryExtractionDailyCostUsd' in changes
      const before = touchesBudgets ? this.get({ initializeDefaultModel: false }) : undefined
      for (const [key, value] of Object.entries(changes)) writeSetting(this.#database, key, JSON.stringify(value))
      if (before) this.#reportBudgets(before, changes)
      return this.get()
    })
  }

  /** The setting has its default again. Works for any key of the table. */
  remove(key: string): boolean {
    return removeSetting(this.#database, key)
  }

  get #database() {
    return this.#store.database
  }

  #mainBotModel(): DefaultModel | null {
    const bot = this.#store.bots.getMain()
    if (!bot?.modelProvider || !bot.modelId) return null
    const { modelProvider: provider, modelId: id, thinkingLevel, thinkingPreference = null } = bot
    return { provider, id, thinkingLevel, thinkingPreference }
  }

  /** Memory work that a budget had stopped may go on once the person has raised it. */
  #reportBudgets(before: Settings, changes: Partial<Settings>): void {
    const oldDaily = before.memoryExtractionDailyCostUsd ?? 0.5
    const oldRun = before.memoryDreamCostUsd ?? 0.05
    const dailyRaised = (changes.memoryExtractionDailyCostUsd ?? oldDaily) > oldDaily
    this.#store.memoryDreams.budgetsSaved({
      dailyRaised,
      runRaised: (changes.memoryDreamCostUsd ?? oldRun) > oldRun,
      dailyWasExhausted: dailyRaised && memoryMaintenanceUsage(this.#database, memoryBudgetDayStart()).costUsd >= oldDaily,
    })
  }
}
