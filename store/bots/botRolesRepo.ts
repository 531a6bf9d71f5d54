import * as z from 'zod'

import { CategorySchema, LevelSchema } from '#contract/permissions/category.ts'

import { readJson } from '../base/rows.ts'
import { readSetting, removeSetting, writeSetting } from '../settings/settingRows.ts'
import type { Store } from '../store.ts'

const replacedSchema = z.strictObject({
  /** Which the Bot had before. */
  version: z.int().min(1),
  norms: z.strictObject({ from: z.string(), to: z.string() }).optional(),
  levels: z.array(z.strictObject({ category: CategorySchema, from: LevelSchema.optional(), to: LevelSchema })),
})
/** What an update of a Bot's role has changed, to be put back. */
export type ReplacedByRole = z.infer<typeof replacedSchema>

const stateSchema = z.strictObject({
  /** The version of the role that the person wants nothing more of. */
  declined: z.int().min(1).optional(),
  replaced: replacedSchema.optional(),
})
export type BotRoleState = z.infer<typeof stateSchema>

const keyOf = (botId: string): string => `bot-role:${botId}`

/** How far a Bot has followed the role that it was made from. */
export class BotRolesRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(botId: string): BotRoleState {
    return readJson(stateSchema, readSetting(this.#store.database, keyOf(botId))) ?? {}
  }

  set(botId: string, state: BotRoleState): void {
    writeSetting(this.#store.database, keyOf(botId), JSON.stringify(stateSchema.parse(state)))
  }

  clear(botId: string): void {
    removeSetting(this.#store.database, keyOf(botId))
  }
}
