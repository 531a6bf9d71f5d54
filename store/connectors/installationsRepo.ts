/*
 * Stores each import as one row whose package and access are JSON texts, and checks both again
 * whenever a row is read. Writes turn these objects into text, reads go through `#read`, which
 * leaves out a row that fails its schema. A change writes the given parts and raises the revision
 * in one transaction, then reads the row back for its caller.
 */
import * as z from 'zod'

import { IdSchema } from '#contract/common/id.ts'
import { AbsolutePathSchema } from '#contract/common/path.ts'
import { ConnectorAccessSchema } from '#contract/connectors/access.ts'
import { revision } from '#contract/connectors/connector.ts'
import { DiscoverySourceIdSchema } from '#contract/discovery/source.ts'
import { ClaudePluginConfigFieldSchema, importConfig } from '#contract/plugins/configField.ts'
import { ConnectorManifestSchema } from '#contract/plugins/manifest.ts'

import { insertedBefore } from '../base/insertionOrder.ts'
import { columns, insertRow, now, readText, type Row, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'

/**
 * Strict, so a stored package with a key not named here makes the whole installation unreadable. A
 * new field needs `.optional()` or a default, or else rows written before it are dropped by
 * `#read`.
 */
const PackageSchema = z.strictObject({
  manifest: ConnectorManifestSchema,
  /** Of a package: its servers as they are before the settings are filled in, the settings, and the values of those that are no secrets. */
  template: z
    .strictObject({
      name: z.string(), version: z.string(), versionDeclared: z.boolean(), description: z.string(),
      servers: z.record(z.string(), z.unknown()), fields: z.array(ClaudePluginConfigFieldSchema),
    })
    .optional(),
  config: importConfig.default({}),
  skillCount: z.int().nonnegative().default(0),
  originTool: DiscoverySourceIdSchema.optional(),
  /** Where it can be read again. */
  sourcePath: AbsolutePathSchema.optional(),
})
export type InstalledPackage = z.infer<typeof PackageSchema>

const InstallationSchema = z.strictObject({
  id: IdSchema,
  revision,
  status: z.enum(['installed', 'removing']),
  sourceKind: z.enum(['builtin', 'json', 'directory']),
  package: PackageSchema,
  access: ConnectorAccessSchema,
})
export type Installation = z.infer<typeof InstallationSchema>

/**
 * Has to match the keys of `InstallationSchema`, which is strict: one column more or one fewer and
 * the rows no longer parse.
 */
const fields = columns('id', 'revision', 'status', 'sourceKind', 'package', 'access')

/** What the person has imported, each with the connections that it brought. */
export class InstallationsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): Installation | undefined {
    return this.#read(this.#database.all<Row>(`SELECT ${fields} FROM plugin_installations WHERE id = ?`, id))[0]
  }

  /** Newest first, from the one before `before`. */
  list({ before, limit }: { before?: string | undefined; limit: number }): Installation[] {
    const sql = `SELECT ${fields} FROM plugin_installations WHERE ${insertedBefore('plugin_installations', '?1')} ORDER BY rowid DESC LIMIT ?2`
    return this.#read(this.#database.all<Row>(sql, before ?? null, limit))
  }

  /**
   * Takes the schema's input type, so `config` and `skillCount` may be left out. They are stored
   * as given; the defaults `{}` and 0 come in when the row is read.
   */
  create({ id, sourceKind, package: held, access }: Pick<Installation, 'id' | 'sourceKind' | 'access'> & { package: z.input<typeof PackageSchema> }): void {
    insertRow(this.#database, 'plugin_installations', {
      id, sourceKind, revision: 1, status: 'installed', package: JSON.stringify(held), access: JSON.stringify(access), createdAt: now(),
    })
  }

  /** Every change makes the next revision. */
  change(id: string, change: Partial<Pick<Installation, 'status' | 'package' | 'access'>>): Installation | undefined {
    const { status, package: held, access } = change
    // Holds just the parts that were given, so a change of `status` alone leaves the texts of
    // package and access untouched. A given package replaces the stored one as a whole; nothing is
    // merged.
    const values = { ...(status && { status }), ...(held && { package: JSON.stringify(held) }), ...(access && { access: JSON.stringify(access) }) }
    this.#database.transaction(() => {
      if (Object.keys(values).length > 0) updateRow(this.#database, 'plugin_installations', id, values)
      // Counted up in SQL from the stored value, and also when `change` is empty: revision 4
      // becomes 5 with nothing else altered.
      this.#database.run('UPDATE plugin_installations SET revision = revision + 1 WHERE id = ?', id)
    })
    // Gives undefined for an unknown id, where the updates matched no row, and also for a row that
    // can't be parsed.
    return this.get(id)
  }

  remove(id: string): void {
    this.#database.run('DELETE FROM plugin_installations WHERE id = ?', id)
  }

  get #database() {
    return this.#store.database
  }

  /** One that can't be read is used by nobody. */
  #read(rows: readonly Row[]): Installation[] {
    return rows.flatMap((row) => {
      const { data } = InstallationSchema.safeParse({ ...row, package: readText(row.package), access: readText(row.access) })
      if (!data) this.#store.passedOver(`plugin_installations.${row.id}`)
      return data ?? []
    })
  }
}
