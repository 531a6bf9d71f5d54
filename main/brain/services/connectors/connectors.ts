/*
 * Holds the person's connections together: the store keeps their settings, and a map keeps one
 * live connection for each server that was needed so far. Requests of the person name the revision
 * they saw, are checked against it, change the settings and then start or stop the server as an
 * operation whose id is returned. Tool calls borrow the running server instead, which opens it
 * when necessary. Opening stores the tools or the failure, and each change of settings is followed
 * by an event with the new status. What waits for a dialog has to check the revision again
 * afterwards.
 */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'

import type { AuditDetail } from '#contract/audit/detail.ts'
import type { Connector, ConnectorStatus } from '#contract/connectors/connector.ts'
import { accessAllows, accessAllowsGroup } from '#contract/connectors/access.ts'
import type { ConnectorUpdate } from '#contract/connectors/methods.ts'
import type { ConnectorOperation } from '#contract/connectors/operation.ts'
import type { ManifestServer } from '#contract/plugins/manifest.ts'
import { ConnectorAllowedSiteSchema, ConnectorBlockedSiteSchema } from '#contract/permissions/site.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { McpClient, Tool } from '#platform/mcp/client.ts'
import type { ConnectorSettings, StoredConnector } from '#store/connectors/connectorsRepo.ts'
import type { Installation } from '#store/connectors/installationsRepo.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import { ConnectionKeys } from './keys.ts'
import { LiveConnection } from './liveConnection.ts'
import { Operations, type Progress } from './operations.ts'
import { OutsideSandbox } from './outsideSandbox.ts'
import { SignIns } from './signIns.ts'
import { StartFault } from './startFault.ts'
import { isSameList, toolsFrom } from './toolList.ts'

/**
 * Bounds the refused sites kept for a connection, so that a server trying ever new hosts can't
 * fill its settings.
 */
const MAX_BLOCKED = 64
const MAX_SITES = 64

/** A connection with all that is needed to use it. */
export interface Found {
  readonly connector: StoredConnector
  readonly installation: Installation
  readonly server: ManifestServer
}

/** The person's connections to tools outside: their servers run while somebody needs them, and end with the brain. */
export class Connectors {
  readonly keys: ConnectionKeys
  readonly operations: Operations
  readonly outside: OutsideSandbox
  readonly signIns: SignIns
  readonly #brain: Brain
  /**
   * By connector id, with at most one for each, so that all callers share the same server process
   * or session.
   */
  readonly #live = new Map<string, LiveConnection>()

  constructor(brain: Brain) {
    this.#brain = brain
    this.keys = new ConnectionKeys(brain)
    this.operations = new Operations(brain)
    this.outside = new OutsideSandbox(brain)
    this.signIns = new SignIns(brain)
    brain.onStop(async () => {
      // Waits for all of them, even if one fails to stop, so that no server is left half ended.
      await Promise.allSettled(Array.from(this.#live.values(), (live) => live.stop()))
    })
  }

  /**
   * Gives undefined if any of the three parts is missing, also when the manifest no longer lists
   * the server.
   */
  find(id: string): Found | undefined {
    const { store } = this.#brain
    const connector = store.connectors.get(id)
    const installation = connector && store.installations.get(connector.installationId)
    const server = installation?.package.manifest.servers.find((each) => each.id === connector?.serverId)
    return connector && installation && server && { connector, installation, server }
  }

  get(id: string): Found {
    const found = this.find(id)
    if (!found) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_connector')
    return found
  }

  /** Of a change, which has to know the connection as it is. */
  checked({ id, expectedRevision }: Pick<ConnectorUpdate, 'id' | 'expectedRevision'>): Found {
    const found = this.get(id)
    // Guards against overwriting what the caller hasn't seen: with revision 5 stored, a change
    // that expects 4 is refused. An installation that is being removed takes no changes at all.
    if (found.connector.revision !== expectedRevision || found.installation.status === 'removing') throw new RpcError(RpcErrorCodes.connectorStale, 'connector_stale')
    return found
  }

  shown({ id, revision, name, kind, serverId, appId, installationId, settings }: StoredConnector): Connector {
    const { enabled, confirmationMode, outsideSandbox, failure, identity } = settings
    return {
      id, revision, name, kind, serverId, appId, enabled, confirmationMode, status: this.#status(id, settings), statusDetailCode: failure ?? null,
      outsideSandbox: outsideSandbox !== undefined, identity, pluginInstallationId: installationId,
    }
  }

  /** Whether a Bot may use it at all, by itself or as a member of a group. */
  mayUse({ installation: { access, status } }: Pick<Found, 'installation'>, botId: string, groupId?: string): boolean {
    // A call would start the server again that is being removed.
    return status !== 'removing' && (accessAllows(access, botId) || (groupId !== undefined && accessAllowsGroup(access, groupId)))
  }

  /**
   * Changes the access of the whole installation, but tools and settings of this connection alone.
   * The store is written in one transaction; events and the restart come after it, so nobody hears
   * of a change that was rolled back.
   */
  update({ access, tools = [], ...change }: ConnectorUpdate): Connector {
    const { connector, installation } = this.checked(change)
    const { id, installationId } = connector
    const { store } = this.#brain
    const { confirmationMode, networkDomains, startupTimeoutSec } = change
    store.database.transaction(() => {
      for (const { tool, ...decision } of tools) store.connectorTools.decide(id, tool, decision)
      if (access) {
        store.installations.change(installationId, { access })
        // Access is shared by the installation's connections, so all of them get touched, not just
        // this one.
        store.connectors.touch(installationId)
      }
      // Only what was given gets a key. A timeout of null becomes a key with undefined, which
      // clears it, while an absent one leaves the stored value alone.
      const settings = {
        ...(confirmationMode && { confirmationMode }), ...(networkDomains && { networkDomains }),
        ...(startupTimeoutSec !== undefined && { startupTimeoutSec: startupTimeoutSec ?? undefined }),
      }
      // With new access the touch has already counted this update, so it isn't counted again:
      // revision 7 becomes 8, as the record below says, not 9.
      if (Object.keys(settings).length > 0 || tools.length > 0) store.connectors.change(id, settings, { isCounted: !access })
    })
    this.record('connector.changed', { connectorId: id, revision: connector.revision + 1, ...(access?.mode === 'selected' && { botIds: access.bots }) })
    if (access) {
      this.#brain.emit('plugins.changed', { installationId, revision: installation.revision + 1, reason: 'access' })
      // The others of the installation have changed too, and their viewers need the new revision.
      for (const other of store.connectors.of(installationId)) this.#tell(other.id)
    } else this.#tell(id)
    // A running server keeps to the sites that it was started with, also to those that were taken from it.
    if (networkDomains && this.isRunning(id)) this.restartNow(id)
    return this.shown(this.get(id).connector)
  }

  /** Switches a connection on, which also tries it, or off. */
  async setEnabled(change: Pick<ConnectorUpdate, 'id' | 'expectedRevision'>, enabled: boolean, kind: ConnectorOperation['kind'] = enabled ? 'enable' : 'disable'): Promise<string> {
    // Checks, asks the person if a start needs it, stores the switch and begins the operation. The
    // returned id is the operation's; the start or stop goes on after that, and its end is told by
    // events.
    const { connector: { id } } = this.checked(change)
    const agreed = enabled ? await this.outside.confirmStart(this.get(id)) : {}
    // The dialog may have stood open for long, and the connection may have been changed or removed
    // meanwhile.
    this.checked(change)
    this.record('connector.changed', { connectorId: id })
    // Stored before the server is stopped, so that a connection switched off while starting shows
    // as disabled at once.
    this.#change(id, { ...agreed, enabled, failure: undefined, ...(enabled && { startFailure: undefined }) })
    return this.#begin(id, kind, async (progress) => {
      if (enabled) return this.#start(id, progress)
      progress('stopping')
      await this.#live.get(id)?.stop()
    })
  }

  async restart(change: Pick<ConnectorUpdate, 'id' | 'expectedRevision'>): Promise<string> {
    // The current settings decide whether the person is asked; what they agreed to is stored only
    // with the restart.
    const agreed = await this.outside.confirmStart(this.checked(change))
    this.checked(change)
    return this.restartNow(change.id, agreed)
  }

  /** With what is stored now, for somebody who has asked the person already. */
  restartNow(id: string, change: Partial<ConnectorSettings> = {}): string {
    // Switches on a disabled connection as well. The refused sites are emptied, so that the list
    // afterwards holds only what the new run was kept from.
    this.#change(id, { ...change, enabled: true, failure: undefined, startFailure: undefined, blockedSites: [] })
    return this.#begin(id, 'restart', async (progress) => {
      progress('stopping')
      // The old server has to end first, as the new start goes through the same live connection.
      await this.#live.get(id)?.stop()
      await this.#start(id, progress)
    })
  }

  /** Lets a server's command run as the person, once they have agreed in a dialog of the system, or confines it again. */
  async setOutsideSandbox(change: Pick<ConnectorUpdate, 'id' | 'expectedRevision'>, isOutside: boolean): Promise<{ connector: Connector; operationId: string | null }> {
    const { connector: { id }, server } = this.checked(change)
    const outsideSandbox = isOutside ? await this.outside.confirm(server) : undefined
    this.checked(change)
    this.record('connector.changed', { connectorId: id, ...(isOutside && { outsideSandbox: true }) })
    // Here undefined confines the server again; any other value means that it runs outside.
    this.#change(id, { outsideSandbox })
    // A server that isn't running picks the setting up at its next start, so there is no operation
    // to name.
    const operationId = this.isRunning(id) ? this.restartNow(id) : null
    return { connector: this.shown(this.get(id).connector), operationId }
  }

  /** The person's answer to a site that a server was kept from. It counts from the server's next start. */
  resolveSite(id: string, host: string, action: 'allow' | 'reset'): void {
    const { connector: { settings } } = this.get(id)
    // Both answers take the host off the list. After a reset it appears again if the server is
    // refused it once more.
    const blockedSites = settings.blockedSites.filter((site) => site.host !== host)
    if (action === 'reset') return this.#change(id, { blockedSites })
    const { data: site } = ConnectorAllowedSiteSchema.safeParse(host)
    if (site === undefined || settings.networkDomains.length >= MAX_SITES) throw new RpcError(RpcErrorCodes.invalidParams, 'connector_site_invalid')
    // The set keeps a site that was already allowed from being listed twice.
    this.#change(id, { blockedSites, networkDomains: [...new Set([...settings.networkDomains, site])] })
    // Also one that failed for want of just this site.
    if (settings.enabled) this.restartNow(id)
  }

  /** Keeps in the activity log what the person decided about connections. */
  record(kind: 'connector.changed' | 'plugin.changed', detail: AuditDetail): void {
    // Entries belong to a Bot, so the main one stands in for the person's decisions; without it
    // nothing is kept.
    const botId = this.#brain.store.bots.getMain()?.id
    if (botId) this.#brain.store.audit.append({ botId, kind, detail: { ...detail, actor: 'user' } })
  }

  isRunning(id: string): boolean {
    // One that is still starting counts too, since it may already have been given the old
    // settings.
    const state = this.#live.get(id)?.state
    return state === 'starting' || state === 'ready'
  }

  async stop(id: string): Promise<void> {
    await this.#live.get(id)?.stop()
    // Forgotten only after it has stopped: until then a new use finds this live connection and
    // can't open a second server beside it.
    this.#live.delete(id)
  }

  /** What the servers of an installation have kept, and the package itself. */
  async removeFiles(installationId: string): Promise<void> {
    const folders = ['plugin-data', 'plugins'].map((name) => join(this.#brain.dataDir, name, installationId))
    try {
      // A folder that doesn't exist is no error, so a removal that was cut short can be repeated.
      await Promise.all(folders.map((folder) => rm(folder, { recursive: true, force: true, maxRetries: 3 })))
    } catch (error) {
      throw new StartFault('cleanup_incomplete', undefined, { cause: error })
    }
  }

  /** Lends the running server to a piece of work; starts it first if need be. */
  async use<Result>(id: string, signal: AbortSignal, work: (client: McpClient) => Promise<Result>): Promise<Result> {
    // Rejects with a StartFault if the server can't be opened; callers use that to tell a call
    // that never went out.
    return this.#liveOf(id).use(signal, work)
  }

  /** It has a new key or sign-in, and from now on speaks for the person. */
  signedIn(id: string): void {
    // The old failure goes even if the connection is disabled, so that it doesn't show up when it
    // is switched on later.
    this.#change(id, { identity: 'user', failure: undefined, startFailure: undefined })
    if (this.get(id).connector.settings.enabled) this.restartNow(id)
  }

  /** The server no longer takes the sign-in or the key that it had. */
  needsSignIn(id: string): void {
    // Leaves the server running. The mark goes with a new sign-in, a restart, or the next opening
    // that succeeds.
    this.#change(id, { failure: 'auth_required' })
  }

  #begin(id: string, kind: ConnectorOperation['kind'], work: (progress: Progress) => Promise<void>): string {
    const { installationId } = this.get(id).connector
    return this.operations.begin({ installationId, connectorId: id, kind }, work)
  }

  async #start(id: string, progress: Progress): Promise<void> {
    progress('starting')
    await this.#liveOf(id).start(this.#brain.stopping)
  }

  #liveOf(id: string): LiveConnection {
    const known = this.#live.get(id)
    if (known) return known
    // The live connection calls back to open the server and to tell of changes; the two functions
    // hold the id, so it needs to know nothing of the store.
    const live = new LiveConnection((signal) => this.#open(id, signal), () => this.#tell(id))
    this.#live.set(id, live)
    return live
  }

  async #open(id: string, stopped: AbortSignal): Promise<McpClient> {
    // Either the stop of this connection or the end of the brain breaks off the opening.
    const signal = AbortSignal.any([stopped, this.#brain.stopping])
    signal.throwIfAborted()
    this.#tell(id)
    const found = this.get(id)
    // Serves both the first list and the later ones, so that they are compared and stored in the
    // same way.
    const takeTools = (tools: readonly Tool[]): void => this.#takeTools(id, tools)
    try {
      // Most people's brains never need the protocol's library.
      const { openConnection } = await import('./openConnection.ts')
      const client = await openConnection(this.#brain, {
        ...found, keys: this.keys, auth: this.signIns.auth(id), signal, onToolsChanged: takeTools, onClosed: () => this.#tell(id), onRefused: (target) => this.#refused(id, target),
      })
      try {
        takeTools(client.tools)
      } catch (error) {
        // The caller never gets this client, so without the close its server would run on with
        // nobody to stop it.
        await client.close()
        throw error
      }
      // Written only if there was a failure to clear, which spares the viewers a needless event.
      if (found.connector.settings.failure) this.#change(id, { failure: undefined, startFailure: undefined })
      return client
    } catch (error) {
      // A start that was broken off is no failure of the server: the signal's reason is thrown and
      // nothing is stored, so the connection doesn't show an error.
      signal.throwIfAborted()
      // A StartFault already says what went wrong. Anything else is unexpected, so it goes to the
      // log and the person sees just 'connection_failed'.
      const fault = error instanceof StartFault ? error : new StartFault('connection_failed', undefined, { cause: error })
      if (fault !== error) logFault(this.#brain, { module: 'connectors', event: 'connection_failed', connectorId: id }, error)
      const { details } = fault
      // What the server printed may hold a key, so it is redacted before it is stored. A fault
      // without details clears those of the last one.
      this.#change(id, { failure: fault.code, startFailure: details && { ...details, stderrTail: this.#brain.store.redact(details.stderrTail) } })
      throw fault
    }
  }

  #takeTools(id: string, listed: readonly Tool[]): void {
    const { connectorTools } = this.#brain.store
    const known = connectorTools.list(id)
    const tools = toolsFrom(listed, known)
    // A server may announce a change and then list the same tools; that must neither replace them
    // nor send an event.
    if (isSameList(known, tools)) return
    connectorTools.replace(id, tools)
    // Read after the replacement, so that the event carries the connection's present versions.
    const found = this.find(id)
    if (!found) return
    const { revision, catalogVersion } = found.connector
    this.#brain.emit('connectors.toolsChanged', { connectorId: id, revision, catalogVersion })
  }

  /** Keeps for the person what the sandbox kept a server from. */
  #refused(id: string, target: string): void {
    // The usual web ports are cut off, so 'Shop.example.com:443' becomes 'shop.example.com', while
    // ':8443' would stay.
    const host = target.replace(/:(?:80|443)$/, '').toLowerCase()
    const { data: site } = ConnectorBlockedSiteSchema.safeParse({ host, reason: 'denied' })
    const found = this.find(id)
    const known = found?.connector.settings.blockedSites ?? []
    // Drops what isn't a valid site, what is known already, and everything beyond 64 entries.
    if (!site || !found || known.length >= MAX_BLOCKED || known.some((each) => each.host === host)) return
    this.#change(id, { blockedSites: [...known, site] })
  }

  #status(id: string, { enabled, failure }: ConnectorSettings): ConnectorStatus {
    const state = this.#live.get(id)?.state ?? 'idle'
    // What the server is doing right now comes first, except that a start of a disabled connection
    // isn't shown, as it is about to end.
    if (state === 'stopping' || (state === 'starting' && enabled)) return state
    if (!enabled) return 'disabled'
    if (failure === 'auth_required') return 'needs_auth'
    if (failure === 'secret_required' || failure === 'website_approval_required') return 'needs_setup'
    // A stored failure outweighs the live state: a server that runs but refused the key shows
    // 'needs_auth' above, not 'ready'.
    return failure ? 'error' : state
  }

  /**
   * Settings change through here so that the event follows the write and carries the new status.
   */
  #change(id: string, change: Partial<ConnectorSettings>): void {
    this.#brain.store.connectors.change(id, change)
    this.#tell(id)
  }

  #tell(id: string): void {
    const connector = this.#brain.store.connectors.get(id)
    // A late callback of a server can come after its connection was removed; then there is nothing
    // to tell.
    if (!connector) return
    const { revision, catalogVersion, settings } = connector
    this.#brain.emit('connectors.changed', { connectorId: id, revision, catalogVersion, status: this.#status(id, settings) })
  }
}
