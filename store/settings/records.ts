import type * as z from 'zod'

import { readText } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { readSetting, writeSetting } from './settingRows.ts'

/** One record that a part of the program keeps among the settings, under a key with a colon. */
export class StoredRecord<Schema extends z.ZodType> {
  readonly #store: Store
  readonly #key: `${string}:${string}`
  readonly #schema: Schema

  constructor(store: Store, key: `${string}:${string}`, schema: Schema) {
    this.#store = store
    this.#key = key
    this.#schema = schema
  }

  /** Nothing also when what is stored can't be read. */
  get(): z.output<Schema> | undefined {
    const text = readSetting(this.#store.database, this.#key)
    if (text === undefined) return undefined
    const { success, data } = this.#schema.safeParse(readText(text))
    if (!success) this.#store.passedOver(this.#key)
    return data
  }

  set(value: z.output<Schema>): void {
    writeSetting(this.#store.database, this.#key, JSON.stringify(value))
  }
}
