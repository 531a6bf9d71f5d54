/*
 * Keeps what Bots may do as JSON settings, one for the installation and one for each group that
 * differs, while a Bot's own overrides are stored with the Bot. Reading lays the overrides of one
 * scope over the global settings. A change reads the current value, merges into it, checks the
 * result against its schema and writes it back, all in one transaction. Null goes back to the
 * default globally, but removes the override in a scope.
 */
import type { Category, Level } from '#contract/permissions/category.ts'
import type { NetworkSettings } from '#contract/permissions/network.ts'
import {
  type BotPermissionOverrides,
  BotPermissionOverridesSchema,
  type PermissionLevels,
  type PermissionsSet,
  type PermissionsSettings,
  PermissionsSettingsSchema,
} from '#contract/permissions/settings.ts'

import { refuse } from '../base/errors.ts'
import { readFields } from '../base/readable.ts'
import { defined, readText } from '../base/rows.ts'
import { readSetting, removeSetting, writeSetting } from '../settings/settingRows.ts'
import type { Store } from '../store.ts'
import { readOverrides } from './overrides.ts'

/** Whose permissions: a Bot's own, those of all members of a group, or with neither the whole installation's. */
export interface PermissionScope {
  /**
   * When both ids are given the Bot's counts, since reading and writing both look at it first.
   */
  botId?: string
  groupId?: string
}

/** A Bot looks around in its folders without asking, and asks before it changes, runs, sends or fetches anything. */
export const DEFAULT_LEVELS: Readonly<PermissionLevels> = Object.freeze({
  run_command: 'ask',
  connector: 'ask',
  computer: 'ask',
  read_file: 'always',
  list_dir: 'always',
  write_file: 'ask',
  read_ai_config: 'ask',
  read_messages: 'ask',
  send_out: 'ask',
  web: 'ask',
  agent_delegation: 'ask',
  bot_management: 'ask',
  work_dispatch: 'ask',
  vesk_repair: 'ask',
  settings_change: 'ask',
})
const defaultNetwork: NetworkSettings = { allowAll: true, domains: [] }

const globalKey = 'permissions:global'
export const groupPermissionsKey = (groupId: string): string => `permissions:group:${groupId}`

/** What Bots may do by themselves, with what single Bots and groups decide differently. */
export class PermissionsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  settings(): PermissionsSettings {
    // The merge below is shallow: stored `levels` replace the default ones as a whole, and
    // `Object()` makes an empty object of null or undefined, so the defaults stand when nothing is
    // stored.
    const defaults = { levels: { ...DEFAULT_LEVELS }, network: defaultNetwork }
    const stored = readText(readSetting(this.#database, globalKey))
    // Whatever a newer version has decided is asked about here, and sites that can't be read are none.
    const careful = { levels: Object.fromEntries(Object.keys(DEFAULT_LEVELS).map((category) => [category, 'ask'])), network: { allowAll: false, domains: [] } }
    return readFields(PermissionsSettingsSchema, { ...defaults, ...Object(stored) }, careful, (field) => this.#store.passedOver(`${globalKey}.${field}`))
  }

  overrides({ botId, groupId }: PermissionScope): BotPermissionOverrides {
    // A Bot that isn't found reads as one without overrides, while a change to it is refused.
    if (botId !== undefined) return this.#store.bots.get(botId)?.permissionOverrides ?? {}
    const stored = groupId === undefined ? undefined : readSetting(this.#database, groupPermissionsKey(groupId))
    return stored === undefined ? {} : readOverrides(stored, (field) => this.#store.passedOver(`groups.${groupId}.${field}`))
  }

  /** What holds for the scope once its overrides are applied. */
  effective(scope: PermissionScope): PermissionsSettings {
    const settings = this.settings()
    // `confirmEverySend` is taken out so that it doesn't land among the levels. A network override
    // replaces the global network entirely, with no merging of domains.
    const { network = settings.network, confirmEverySend: _, ...levels } = this.overrides(scope)
    return { ...settings, levels: { ...settings.levels, ...defined(levels) }, network }
  }

  /** Null takes back what the scope had decided. How commands run is decided for the whole installation alone. */
  set({ botId, groupId, levels = {}, network, ...commands }: PermissionsSet): void {
    // The read, the checks and the write share one transaction, so no other writer's change is
    // lost in between and a refusal leaves nothing behind.
    this.#database.transaction(() => {
      if (botId === undefined && groupId === undefined) this.#setGlobal(levels, network, commands)
      else this.#setOverrides({ botId, groupId }, levels, network)
    })
  }

  get #database() {
    return this.#store.database
  }

  #setGlobal(levels: LevelChanges, network: PermissionsSet['network'], commands: Partial<PermissionsSettings>): void {
    const settings = this.settings()
    // For the network, undefined keeps the current one, null restores the default, and an object
    // changes just the fields it names: `{ allowAll: false }` keeps the domains.
    const changed = PermissionsSettingsSchema.parse({
      ...settings,
      ...defined(commands),
      levels: { ...settings.levels, ...withDefaults(levels) },
      network: network === null ? defaultNetwork : { ...settings.network, ...defined(network ?? {}) },
    })
    // All levels are written, not only the changed ones, so a later change to `DEFAULT_LEVELS`
    // doesn't reach an installation that has stored its own.
    writeSetting(this.#database, globalKey, JSON.stringify(changed))
  }

  #setOverrides(scope: PermissionScope, levels: LevelChanges, network: PermissionsSet['network']): void {
    // Nulls pass through the merge and are filtered out after it: `{ web: 'always', send_out:
    // 'ask' }` changed by `{ web: null }` becomes `{ send_out: 'ask' }`. A first network override
    // starts from a copy of the global network.
    const current = this.overrides(scope)
    const changed = Object.fromEntries(
      Object.entries({
        ...current,
        ...defined(levels),
        ...(network !== undefined && { network: network && { ...(current.network ?? this.settings().network), ...defined(network) } }),
      }).filter(([, value]) => value !== null),
    )
    const overrides = BotPermissionOverridesSchema.parse(changed)
    if (scope.botId !== undefined) {
      if (!this.#store.bots.update(scope.botId, { permissionOverrides: overrides })) refuse('Unknown Bot')
    } else if (scope.groupId !== undefined) {
      if (!this.#store.groups.get(scope.groupId)) refuse('Unknown group')
      const key = groupPermissionsKey(scope.groupId)
      // Empty overrides are removed instead of stored, so the group reads like one that never
      // decided anything.
      if (Object.keys(overrides).length > 0) writeSetting(this.#database, key, JSON.stringify(overrides))
      else removeSetting(this.#database, key)
    }
  }
}

type LevelChanges = Partial<Record<Category, Level | null | undefined>>

/**
 * Globally a level can't be absent, so null becomes the default: `{ read_file: null }` gives `{
 * read_file: 'always' }`.
 */
const withDefaults = (levels: LevelChanges): Partial<PermissionLevels> =>
  Object.fromEntries(Object.entries(defined(levels)).map(([category, level]) => [category, level ?? DEFAULT_LEVELS[category as Category]]))
