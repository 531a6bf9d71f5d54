import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'

import { type Grant, GrantSchema } from '#contract/approvals/grant.ts'
import type { BotPage } from '#contract/common/page.ts'
import type { Category } from '#contract/permissions/category.ts'

import { type Filter, readPage } from '../base/page.ts'
import { columns, insertRow, now, readText, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

const grantColumns = columns('id', 'botId', 'groupId', 'category', 'scope', 'createdAt', 'revokedAt')

/** What the person has allowed a Bot for good, by itself or as a member of one group. */
export class GrantsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** The same permission is there once. */
  create({ groupId = null, ...grant }: Pick<Grant, 'botId' | 'groupId' | 'category' | 'scope'>): Grant {
    const created = GrantSchema.parse({ ...grant, groupId, id: randomUUID(), createdAt: now(), revokedAt: null })
    return this.#database.transaction(() => {
      const existing = this.inForce(created.botId, groupId, created.category).find(({ scope }) => isDeepStrictEqual(scope, created.scope))
      if (existing) return existing
      insertRow(this.#database, 'grants', { ...created, scope: JSON.stringify(created.scope) })
      return created
    })
  }

  get(id: string): Grant | undefined {
    return this.#read(this.#database.all<Row>(`SELECT ${grantColumns} FROM grants WHERE id = ?`, id))[0]
  }

  /** What counts when the Bot wants to act: its own permissions, or those that it has in the group. */
  inForce(botId: string, groupId: string | null, category: Category): Grant[] {
    const sql = `SELECT ${grantColumns} FROM grants
      WHERE bot_id = ? AND group_id IS ? AND category = ? AND revoked_at IS NULL ORDER BY created_at, id`
    return this.#read(this.#database.all<Row>(sql, botId, groupId, category))
  }

  /** The permissions in force, newest first. */
  list({ botId, groupId, connectorId, ...page }: BotPage & { groupId?: string; connectorId?: string } = {}): Grant[] {
    const scope: Filter[] = []
    if (botId !== undefined) scope.push(['bot_id', botId])
    if (groupId !== undefined) scope.push(['group_id', groupId])
    if (connectorId !== undefined) scope.push(["scope ->> '$.connectorId'", connectorId])
    const query = { table: 'grants', columns: grantColumns, timeColumn: 'created_at', page, cursorFilters: scope }
    return this.#read(readPage<Row>(this.#database, { ...query, filters: [...scope, ['revoked_at', null]] }))
  }

  /** False when it was not in force. */
  revoke(id: string): boolean {
    return this.#database.run('UPDATE grants SET revoked_at = ? WHERE id = ? AND revoked_at IS NULL', now(), id) > 0
  }

  /** Ends what was allowed for a secret, whichever Bot it was allowed. */
  revokeSecret(name: string): void {
    this.#database.run("UPDATE grants SET revoked_at = ? WHERE revoked_at IS NULL AND scope ->> '$.kind' = 'secret' AND scope ->> '$.name' = ?", now(), name)
  }

  get #database() {
    return this.#store.database
  }

  /** A permission that can't be read allows nothing. */
  #read(rows: readonly Row[]): Grant[] {
    return rows.flatMap((row) => {
      const { data } = GrantSchema.safeParse({ ...row, scope: readText(row.scope) })
      if (!data) this.#store.passedOver(`grants.${row.id}`)
      return data ?? []
    })
  }
}
