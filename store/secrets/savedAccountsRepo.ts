/*
 * Keeps the descriptions of website accounts in saved_accounts and gives them out as checked
 * credentials. Reads go through #read, which turns database values back into the contract's form
 * and drops rows that don't fit it. Passwords are no part of the rows read here.
 */
import { type Credential, CredentialSchema } from '#contract/credentials/credential.ts'

import { defaultPageLimit } from '../base/page.ts'
import { columns, insertRow, now, readText, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

const fields = columns('id', 'site', 'label', 'note', 'botIds', 'hasTotp', 'createdAt', 'updatedAt', 'lastUsedAt')

interface AccountPage {
  readonly botId?: string | undefined
  readonly after?: string | undefined
  readonly limit?: number | undefined
}

/** What can be shown of the person's accounts on websites. */
export class SavedAccountsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): Credential | undefined {
    return this.#read(this.#database.all<Row>(`SELECT ${fields} FROM saved_accounts WHERE id = ?`, id))[0]
  }

  /** By site and name, after the last account of the page before. */
  list({ botId, after, limit = defaultPageLimit }: AccountPage = {}): Credential[] {
    // The comparison of three columns follows the same order as ORDER BY, so accounts with equal
    // site and label are still told apart by id. When `after` names no account, the comparison
    // yields null and the list is empty.
    const where = [
      ...(botId === undefined ? [] : ['EXISTS (SELECT 1 FROM json_each(bot_ids) WHERE value = ?)']),
      ...(after === undefined ? [] : ['(site, label, id) > (SELECT site, label, id FROM saved_accounts WHERE id = ?)']),
    ]
    const sql = `SELECT ${fields} FROM saved_accounts ${where.length > 0 ? `WHERE ${where.join(' AND ')}` : ''} ORDER BY site, label, id LIMIT ?`
    // The values must stand in the order of the question marks: bot, account, limit. With only
    // `after` given, they are that id and the limit. Rows that #read drops are not made up for, so
    // a page shorter than the limit need not be the last.
    return this.#read(this.#database.all<Row>(sql, ...[botId, after].filter((value) => value !== undefined), limit))
  }

  save({ id, site, label, note, botIds, hasTotp }: Pick<Credential, 'id' | 'site' | 'label' | 'note' | 'botIds' | 'hasTotp'>): void {
    // One time for both columns. On a conflict only updated_at takes it: created_at isn't among
    // the updated columns and keeps its first value, as does last_used_at.
    const at = now()
    insertRow(
      this.#database,
      'saved_accounts',
      { id, site, label, note, botIds: JSON.stringify(botIds), hasTotp, createdAt: at, updatedAt: at },
      `ON CONFLICT (id) DO UPDATE SET site = excluded.site, label = excluded.label, note = excluded.note, bot_ids = excluded.bot_ids,
        has_totp = excluded.has_totp, updated_at = excluded.updated_at`,
    )
  }

  remove(id: string): boolean {
    // False when there was no such account, so a second removal does no harm.
    return this.#database.run('DELETE FROM saved_accounts WHERE id = ?', id) > 0
  }

  get #database() {
    return this.#store.database
  }

  /** An account that can't be read is offered to nobody. */
  #read(rows: readonly Row[]): Credential[] {
    return rows.flatMap((row) => {
      // The columns hold botIds as JSON text and hasTotp as 0 or 1, so both are converted before
      // the check. hasPassword is set for every row, not read.
      const { data } = CredentialSchema.safeParse({ ...row, botIds: readText(row.botIds), hasPassword: true, hasTotp: row.hasTotp === 1 })
      // Reports the row by its id and goes on, so one bad row doesn't take the others with it.
      if (!data) this.#store.passedOver(`saved_accounts.${row.id}`)
      return data ?? []
    })
  }
}
