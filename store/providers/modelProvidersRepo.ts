/*
 * Stores the settings of model providers, one row for each id, with the config as JSON and the
 * encrypted secrets in columns of their own. Reading goes through one private method that checks
 * the config against the schema for its kind, so callers get a typed union or nothing. Saving
 * writes the whole row anew.
 */
import * as z from 'zod'

import { nameSchema } from '#contract/common/id.ts'
import { maxLength } from '#contract/common/maxLength.ts'
import { datetime } from '#contract/common/time.ts'
import { CloudConfigSchema } from '#contract/providers/cloud.ts'
import { CustomProviderSchema } from '#contract/providers/customProvider.ts'
import { AddedModelIdSchema } from '#contract/providers/modelReference.ts'

import { columns, insertRow, now, readJson } from '../base/rows.ts'
import type { Store } from '../store.ts'

/**
 * Strict, so a stored config with an unknown key counts as unreadable.
 */
const BuiltinConfigSchema = z.strictObject({
  /** Models that the packaged catalogue doesn't know yet. */
  addedModels: z.array(AddedModelIdSchema),
  /** The end of the saved key, by which a person tells keys apart. */
  keyHint: z.string().check(maxLength(4)).optional(),
  /** Of a cloud's account, all that is no secret. */
  cloud: CloudConfigSchema.optional(),
  /** The text models that the provider itself listed, and when. */
  offered: z.strictObject({ at: datetime, models: z.array(z.strictObject({ id: nameSchema, name: nameSchema.optional() })) }).optional(),
})
/**
 * The id and the secrets are left out because they have their own columns and must not end up in
 * the JSON.
 */
const CustomConfigSchema = CustomProviderSchema.omit({ id: true, apiKey: true, headers: true })
export type CustomProviderConfig = z.infer<typeof CustomConfigSchema>

/** Encrypted by the secret store. */
interface Secrets {
  readonly apiKey: Uint8Array | null
  readonly headers: Uint8Array | null
}
export interface StoredBuiltinProvider extends Secrets {
  readonly id: string
  readonly kind: 'builtin'
  readonly config: z.infer<typeof BuiltinConfigSchema>
}
export interface StoredCustomProvider extends Secrets {
  readonly id: string
  readonly kind: 'custom'
  readonly config: CustomProviderConfig
}
export type StoredProvider = StoredBuiltinProvider | StoredCustomProvider

/**
 * As it comes from the database: `config` is still unparsed text.
 */
interface Row extends Secrets {
  id: string
  kind: 'builtin' | 'custom'
  config: string
}
const providerColumns = columns('id', 'kind', 'config', 'apiKey', 'headers')

/** How the person has set up each model provider. */
export class ModelProvidersRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /**
   * Gives undefined both for an unknown id and for a row that can't be read.
   */
  get(id: string): StoredProvider | undefined {
    const row = this.#database.get<Row>(`SELECT ${providerColumns} FROM model_providers WHERE id = ?`, id)
    return row && this.#read(row)
  }

  /**
   * In the order of first saving, since saving again updates the row in place and keeps its rowid.
   * Unreadable rows are dropped.
   */
  list(): StoredProvider[] {
    return this.#database.all<Row>(`SELECT ${providerColumns} FROM model_providers ORDER BY rowid`).flatMap((row) => this.#read(row) ?? [])
  }

  /**
   * Replaces the secrets too: passing null for `apiKey` or `headers` erases what was stored, so a
   * caller who changes just the config must hand the old values back in. The time of creation
   * survives.
   */
  save({ id, kind, config, apiKey, headers }: StoredProvider): void {
    const at = now()
    insertRow(
      this.#database,
      'model_providers',
      { id, kind, config: JSON.stringify(config), apiKey, headers, createdAt: at, updatedAt: at },
      `ON CONFLICT (id) DO UPDATE SET kind = excluded.kind, config = excluded.config, api_key = excluded.api_key,
        headers = excluded.headers, updated_at = excluded.updated_at`,
    )
  }

  /**
   * Tells whether there was a row to delete.
   */
  remove(id: string): boolean {
    return this.#database.run('DELETE FROM model_providers WHERE id = ?', id) > 0
  }

  get #database() {
    return this.#store.database
  }

  /** One that can't be read takes no other with it. */
  #read({ id, kind, config, apiKey, headers }: Row): StoredProvider | undefined {
    const secrets = { apiKey, headers }
    const builtin = kind === 'builtin' ? readJson(BuiltinConfigSchema, config) : undefined
    if (builtin) return { id, kind: 'builtin', config: builtin, ...secrets }
    const custom = kind === 'custom' ? readJson(CustomConfigSchema, config) : undefined
    if (custom) return { id, kind: 'custom', config: custom, ...secrets }
    // Reached when the config doesn't fit its kind, or the kind is neither of the two. The row
    // stays in the table and is reported under its id.
    this.#store.passedOver(`model_providers.${id}`)
    return undefined
  }
}
