/*
 * Keeps what is said about each user secret in user_secrets, while the values lie in the secrets
 * table under the USER_SECRET scope. The two are joined only by name, and only to tell whether a
 * value exists. Every read passes through #read, which checks rows against the contract and drops
 * those that fail.
 */
import { SecretNameSchema, type UserSecretMeta, UserSecretMetaSchema } from '#contract/secrets/secret.ts'

import { columns, insertRow, now, readText, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

/** Where the values are among all secrets. */
export const USER_SECRET = 'user-secret'

const PAGE = 100

/**
 * A description can exist before its value does, hence the lookup. Both tables have a `name`, so
 * each is written with its table. The scope is put into the SQL as it is and must not contain a
 * quote.
 */
const fields = `${columns('name', 'description', 'assignment', 'revision', 'createdAt', 'updatedAt', 'lastUsedAt')},
  EXISTS (SELECT 1 FROM secrets WHERE scope = '${USER_SECRET}' AND secrets.name = user_secrets.name) AS hasValue`

/** What the person says about their secrets. */
export class UserSecretsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(name: string): UserSecretMeta | undefined {
    return this.#read(this.#database.all<Row>(`SELECT ${fields} FROM user_secrets WHERE name = ?`, name))[0]
  }

  /** By name, after the cursor. */
  list({ cursor = '', limit = PAGE }: { cursor?: string | undefined; limit?: number | undefined } = {}): { items: UserSecretMeta[]; nextCursor?: string } {
    // One row more than asked for shows whether another page follows: a limit of 100 reads up to
    // 101 rows, returns 100 and makes the 100th name the cursor.
    const rows = this.#database.all<Row>(`SELECT ${fields} FROM user_secrets WHERE name > ? ORDER BY name LIMIT ?`, cursor, limit + 1)
    const page = rows.slice(0, limit)
    // Taken from the raw rows, not from those that #read lets through, so an unreadable secret
    // within the page doesn't move the cursor.
    const last = rows.length > limit ? SecretNameSchema.safeParse(page.at(-1)?.name).data : undefined
    return { items: this.#read(page), ...(last !== undefined && { nextCursor: last }) }
  }

  all(): UserSecretMeta[] {
    return this.#read(this.#database.all<Row>(`SELECT ${fields} FROM user_secrets ORDER BY name`))
  }

  /** Every change makes the next revision. */
  save({ name, description, assignment }: Pick<UserSecretMeta, 'name' | 'description' | 'assignment'>): void {
    const at = now()
    // On a conflict the plain `revision` is the stored one. Stored 1000 with the clock at 5000
    // gives 5000; with the clock at 900 it gives 1001. So the number rises even when two saves
    // share a millisecond or the clock was set back. created_at is kept.
    insertRow(
      this.#database,
      'user_secrets',
      // The first revision after a removal is none that anybody has seen.
      { name, description, assignment: JSON.stringify(assignment), revision: Date.now(), createdAt: at, updatedAt: at },
      `ON CONFLICT (name) DO UPDATE SET description = excluded.description, assignment = excluded.assignment,
        revision = max(revision + 1, excluded.revision), updated_at = excluded.updated_at`,
    )
  }

  used(names: readonly string[]): void {
    const at = now()
    // Names without a row change nothing. Use is no change of the secret, so revision and
    // updated_at stay as they are.
    for (const name of names) this.#database.run('UPDATE user_secrets SET last_used_at = ? WHERE name = ?', at, name)
  }

  remove(name: string): boolean {
    return this.#database.run('DELETE FROM user_secrets WHERE name = ?', name) > 0
  }

  get #database() {
    return this.#store.database
  }

  /** A secret that can't be read is given to nobody. */
  #read(rows: readonly Row[]): UserSecretMeta[] {
    return rows.flatMap((row) => {
      // The assignment was saved as JSON text, and hasValue comes from EXISTS as 1 or 0.
      const { data } = UserSecretMetaSchema.safeParse({ ...row, assignment: readText(row.assignment), hasValue: row.hasValue === 1 })
      // The name is reported and the row left out, so the remaining secrets are still returned.
      if (!data) this.#store.passedOver(`user_secrets.${row.name}`)
      return data ?? []
    })
  }
}
