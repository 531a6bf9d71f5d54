import * as z from 'zod'

import { nameSchema } from '#contract/common/id.ts'
import { datetime } from '#contract/common/time.ts'
import { CustomProviderSchema } from '#contract/providers/customProvider.ts'
import { AddedModelIdSchema } from '#contract/providers/modelReference.ts'

import type { Database } from '../base/database.ts'

const BuiltinConfigSchema = z.strictObject({
  /** Models that the packaged catalogue doesn't know yet. */
  addedModels: z.array(AddedModelIdSchema),
  /** The end of the saved key, by which a person tells keys apart. */
  keyHint: z.string().max(4).optional(),
  /** The text models that the provider itself listed, and when. */
  offered: z.strictObject({ at: datetime, models: z.array(z.strictObject({ id: nameSchema, name: nameSchema.optional() })) }).optional(),
})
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

interface Row extends Secrets {
  id: string
  kind: 'builtin' | 'custom'
  config: string
}
const columns = 'id, kind, config, api_key AS apiKey, headers'

/** How the person has set up each model provider. */
export class ModelProvidersRepo {
  readonly #database: Database

  constructor(database: Database) {
    this.#database = database
  }

  get(id: string): StoredProvider | undefined {
    const row = this.#database.get<Row>(`SELECT ${columns} FROM model_providers WHERE id = ?`, id)
    return row && parse(row)
  }

  list(): StoredProvider[] {
    return this.#database.all<Row>(`SELECT ${columns} FROM model_providers ORDER BY rowid`).map(parse)
  }

  save({ id, kind, config, apiKey, headers }: StoredProvider): void {
    const now = new Date().toISOString()
    this.#database.run(
      `INSERT INTO model_providers (id, kind, config, api_key, headers, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (id) DO UPDATE SET kind = excluded.kind, config = excluded.config, api_key = excluded.api_key,
         headers = excluded.headers, updated_at = excluded.updated_at`,
      id, kind, JSON.stringify(config), apiKey, headers, now, now,
    )
  }

  remove(id: string): boolean {
    return this.#database.run('DELETE FROM model_providers WHERE id = ?', id) > 0
  }
}

function parse({ id, kind, config, apiKey, headers }: Row): StoredProvider {
  const value: unknown = JSON.parse(config)
  return kind === 'builtin'
    ? { id, apiKey, headers, kind, config: BuiltinConfigSchema.parse(value) }
    : { id, apiKey, headers, kind, config: CustomConfigSchema.parse(value) }
}
