/*
 * Stores the tools that a connection's server lists and gives them back as checked values. A new
 * list replaces the old one as a whole, in one transaction that also raises two counters on the
 * connection's row, while a decision about one tool changes just its two flags and leaves the
 * counters alone. Full rows are read through `#read`, which decodes the stored JSON and integers
 * and drops a row that doesn't fit the schema.
 */
import * as z from 'zod'

import { DigestSchema } from '#contract/common/digest.ts'

import { columns, insertRow, readText, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

const ToolSchema = z.object({
  name: z.string(),
  /** All that the server says of it. */
  definition: z.looseObject({
    title: z.string().optional(),
    description: z.string().optional(),
    inputSchema: z.record(z.string(), z.unknown()),
    annotations: z.looseObject({ title: z.string().optional(), readOnlyHint: z.boolean().optional(), destructiveHint: z.boolean().optional() }).optional(),
  }),
  definitionDigest: DigestSchema,
  enabled: z.boolean(),
  readOnly: z.boolean(),
})
export type StoredTool = z.infer<typeof ToolSchema>

const fields = columns('name', 'definition', 'definitionDigest', 'enabled', 'readOnly')

/** The tools of each connection, in the order in which its server lists them. */
export class ConnectorToolsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(connectorId: string, name: string): StoredTool | undefined {
    return this.#read(connectorId, this.#database.all<Row>(`SELECT ${fields} FROM connector_tools WHERE connector_id = ? AND name = ?`, connectorId, name))[0]
  }

  /**
   * A negative LIMIT is no limit in SQLite, so the defaults give the whole list. Rows that `#read`
   * drops still count towards `limit`, so a page may be short although more follow.
   */
  list(connectorId: string, { offset = 0, limit = -1 } = {}): StoredTool[] {
    const sql = `SELECT ${fields} FROM connector_tools WHERE connector_id = ? ORDER BY position LIMIT ? OFFSET ?`
    return this.#read(connectorId, this.#database.all<Row>(sql, connectorId, limit, offset))
  }

  count(installationId: string): number {
    const sql = 'SELECT count(*) AS count FROM connector_tools WHERE connector_id IN (SELECT id FROM connectors WHERE installation_id = ?)'
    return this.#database.get<{ count: number }>(sql, installationId)?.count ?? 0
  }

  /** Takes a new list in place of the old one, which raises the catalogue's version. */
  replace(connectorId: string, tools: readonly StoredTool[]): void {
    this.#database.transaction(() => {
      this.#database.run('DELETE FROM connector_tools WHERE connector_id = ?', connectorId)
      for (const [position, { definition, ...tool }] of tools.entries()) {
        insertRow(this.#database, 'connector_tools', { connectorId, position, ...tool, definition: JSON.stringify(definition) })
      }
      // Runs for an empty list too, and inside the transaction, so the new tools never appear
      // under the old version. `connectorInboxSource` leaves out connections whose
      // `catalog_version` is still 0.
      this.#database.run('UPDATE connectors SET catalog_version = catalog_version + 1, revision = revision + 1 WHERE id = ?', connectorId)
    })
  }

  /**
   * Holds until the next `replace`, which writes the flags that its caller passes; a decision that
   * should outlast a new list has to be carried into it.
   */
  decide(connectorId: string, name: string, { enabled, readOnly }: Pick<StoredTool, 'enabled' | 'readOnly'>): void {
    this.#database.run('UPDATE connector_tools SET enabled = ?, read_only = ? WHERE connector_id = ? AND name = ?', Number(enabled), Number(readOnly), connectorId, name)
  }

  get #database() {
    return this.#store.database
  }

  #read(connectorId: string, rows: readonly Row[]): StoredTool[] {
    return rows.flatMap((row) => {
      // The flags are stored as numbers: 1 becomes true, anything else false.
      const { data } = ToolSchema.safeParse({ ...row, definition: readText(row.definition), enabled: row.enabled === 1, readOnly: row.readOnly === 1 })
      if (!data) this.#store.passedOver(`connector_tools.${connectorId}`)
      return data ?? []
    })
  }
}
