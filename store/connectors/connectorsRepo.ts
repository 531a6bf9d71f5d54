import * as z from 'zod'

import { DigestSchema } from '#contract/common/digest.ts'
import { countSchema, IdSchema } from '#contract/common/id.ts'
import { datetime } from '#contract/common/time.ts'
import { ConfirmationModeSchema, ConnectorFailureCodeSchema, ConnectorSchema, ConnectorStartupWaitSchema } from '#contract/connectors/connector.ts'
import { ConnectorStartFailureSchema } from '#contract/connectors/diagnostics.ts'
import { ConnectorBlockedSiteSchema, ConnectorNetworkSiteSchema } from '#contract/permissions/site.ts'

import { columns, insertRow, now, readText, type Row, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'

const SettingsSchema = z.strictObject({
  enabled: z.boolean(),
  confirmationMode: ConfirmationModeSchema,
  identity: ConnectorSchema.shape.identity.default('user'),
  /** The sites that the person lets it reach. */
  networkDomains: z.array(ConnectorNetworkSiteSchema).max(64),
  /** Of the command that the person lets run as themselves; another command has to be agreed to anew. */
  outsideSandbox: DigestSchema.optional(),
  startupTimeoutSec: ConnectorStartupWaitSchema.optional(),
  /** Why it can't be used at the moment. */
  failure: ConnectorFailureCodeSchema.optional(),
  /** Since when that is so. */
  failedAt: datetime.optional(),
  startFailure: ConnectorStartFailureSchema.optional(),
  blockedSites: z.array(ConnectorBlockedSiteSchema).max(64).default([]),
})
export type ConnectorSettings = z.infer<typeof SettingsSchema>

const StoredConnectorSchema = ConnectorSchema.pick({ id: true, revision: true, name: true, kind: true, serverId: true, appId: true }).extend({
  installationId: IdSchema,
  catalogVersion: countSchema,
  settings: SettingsSchema,
})
export type StoredConnector = z.infer<typeof StoredConnectorSchema>

const fields = columns('id', 'revision', 'name', 'kind', 'serverId', 'appId', 'installationId', 'catalogVersion', 'settings')

interface ConnectorPage {
  readonly installationId?: string | undefined
  readonly builtin?: boolean | undefined
  /** The name and the id of the last one of the page before. */
  readonly after?: readonly [name: string, id: string] | undefined
  readonly limit: number
}

/** The connections that there are. */
export class ConnectorsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): StoredConnector | undefined {
    return this.#read(this.#database.all<Row>(`SELECT ${fields} FROM connectors WHERE id = ? AND installation_id IS NOT NULL`, id))[0]
  }

  /** By name. */
  list({ installationId, builtin, after, limit }: ConnectorPage): StoredConnector[] {
    const where = [
      installationId === undefined ? 'installation_id IS NOT NULL' : 'installation_id = ?',
      ...(builtin === undefined ? [] : [`app_id IS ${builtin ? 'NOT ' : ''}NULL`]),
      ...(after ? ['(name, id) > (?, ?)'] : []),
    ]
    const values = [...(installationId === undefined ? [] : [installationId]), ...(after ?? []), limit]
    return this.#read(this.#database.all<Row>(`SELECT ${fields} FROM connectors WHERE ${where.join(' AND ')} ORDER BY name, id LIMIT ?`, ...values))
  }

  of(installationId: string): StoredConnector[] {
    return this.list({ installationId, limit: MOST_SERVERS })
  }

  create({ settings, ...connector }: Omit<StoredConnector, 'revision' | 'catalogVersion'>): void {
    insertRow(this.#database, 'connectors', { ...connector, settings: JSON.stringify(settings) })
  }

  /** Every change makes the next revision. */
  change(id: string, change: { [Name in keyof Omit<ConnectorSettings, 'failedAt'>]?: ConnectorSettings[Name] | undefined }, { isCounted = true } = {}): StoredConnector | undefined {
    this.#database.transaction(() => {
      const known = this.get(id)
      if (!known) return
      const settings = { ...known.settings, ...change }
      if (settings.failure !== known.settings.failure) settings.failedAt = settings.failure && now()
      updateRow(this.#database, 'connectors', id, { settings: JSON.stringify(settings), revision: known.revision + (isCounted ? 1 : 0) })
    })
    return this.get(id)
  }

  /** Something beside its own settings has changed that belongs to it. */
  touch(installationId: string): void {
    this.#database.run('UPDATE connectors SET revision = revision + 1 WHERE installation_id = ?', installationId)
  }

  /** Leaves of a connection only the name, which records of what Bots did still tell. */
  detach(id: string): void {
    this.#database.run('DELETE FROM connector_tools WHERE connector_id = ?', id)
    this.#database.run('UPDATE connectors SET installation_id = NULL WHERE id = ?', id)
  }

  get #database() {
    return this.#store.database
  }

  /** One that can't be read is offered to nobody. */
  #read(rows: readonly Row[]): StoredConnector[] {
    return rows.flatMap((row) => {
      const { data } = StoredConnectorSchema.safeParse({ ...row, settings: readText(row.settings) })
      if (!data) this.#store.passedOver(`connectors.${row.id}`)
      return data ?? []
    })
  }
}

const MOST_SERVERS = 100
