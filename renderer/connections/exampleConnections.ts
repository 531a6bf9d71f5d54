import { newConnectionDefaults } from '#contract/connectors/access.ts'
import type { Connector, ConnectorTool } from '#contract/connectors/connector.ts'
import type { ConnectorDiagnostics } from '#contract/connectors/diagnostics.ts'
import type { ConnectorOperation } from '#contract/connectors/operation.ts'
import type { PluginSummary } from '#contract/plugins/installation.ts'
import type { ConnectorManifest } from '#contract/plugins/manifest.ts'
import type { ImportPreview } from '#contract/plugins/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { BrainPeer } from '../base/rpc.ts'

const time = '2026-03-04T08:15:00.000Z'
/**
 * The number is padded to the twelve digits of the last UUID group, so 7 gives an id that ends in
 * 000000000007. Connectors count from 1, installations from 1000 and recent uses from 2000, which
 * keeps connectors and installations apart as long as there are fewer than 1000 examples.
 */
export const exampleId = (number: number): string => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`

/**
 * Only the name is required, and any connector field that is set replaces its default. The two
 * extra fields are not part of a connector: they end up in the description and the access of the
 * plugin summary.
 */
type Example = Partial<Omit<Connector, 'name'>> & { name: string; about?: string; users?: readonly string[] }

/**
 * Given for whichever connector has the status 'error', so the text is the same for all of them.
 */
const failed: ConnectorDiagnostics = {
  outsideSandbox: 'available',
  needsReconfirm: false,
  lastFailure: {
    reason: 'sandbox_denied', outsideSandbox: false, timedOut: false, exitCode: 1, signal: null,
    denials: [{ kind: 'protected_read', rule: 'home', target: '/home/ana/.config/mail' }],
    stderrTail: 'Error: EACCES: permission denied, open \'/home/ana/.config/mail/accounts.json\'\n    at start (server.js:41:9)',
  },
}

/**
 * The rows mix strings and booleans, so inside map each element has the union type; String() and
 * the comparison with true narrow it again. The number of rows agrees with the toolCount of 7 in
 * the summaries below, so both have to change together.
 */
const tools: readonly ConnectorTool[] = [
  ['notes_search', 'Looks for notes by their words', true],
  ['notes_read', 'Reads one note with everything that hangs on it', true],
  ['notes_listTags', 'Lists all tags / 列出所有标签', true],
  ['notes_recent', 'The notes that were changed last', true],
  ['notes_exportPDF', '', true],
  ['notes_create', 'Writes a new note', false],
  ['notes_delete', 'Deletes a note for good', false],
].map(([tool, description, readOnly]) => ({ tool: String(tool), description: String(description), readOnly: readOnly === true, enabled: tool !== 'notes_delete', catalogVersion: 1 }))

/** Answers as a brain does that holds these connections; for tests and the gallery. */
export function answerConnections(brain: BrainPeer, examples: readonly Example[]): { calls: unknown[] } {
  // Handlers keep pushing to this same array after it was returned, so a caller can hold on to it
  // and look again after each action.
  const calls: unknown[] = []
  // The example is spread last and therefore wins over the defaults, including an enabled of its
  // own. Without one, enabled follows the status: 'disabled' gives false, while an example with
  // only a name is 'ready' and enabled.
  let connectors = examples.map(({ about: _about, users: _users, ...example }, index): Connector => ({
    id: exampleId(index + 1), revision: 1, kind: 'mcp_stdio', status: 'ready', statusDetailCode: null, enabled: example.status !== 'disabled', outsideSandbox: false,
    confirmationMode: newConnectionDefaults.confirmationMode, identity: 'user', pluginInstallationId: exampleId(1000 + index), serverId: 'custom', ...example,
  }))
  // The same index leads to the same installation id: the second example has connector 2 and
  // installation 1001. Given users mean the mode 'selected', even when the list is empty, because
  // an empty array is truthy.
  let summaries = examples.map(({ name, about = '', users }, index): PluginSummary => ({
    installationId: exampleId(1000 + index), pluginId: name, revision: 1, enabled: true, sourceKind: 'json', application: false, applicationPlatforms: [],
    name: { zh: name, en: name }, description: { zh: about, en: about }, toolCount: 7, connectorCount: 1, skillCount: 0, skillUpdateCount: 0,
    access: users ? { mode: 'selected', bots: [...users], groups: [] } : { mode: newConnectionDefaults.accessMode, bots: [], groups: [] },
  }))
  // An unknown id throws here, so callers get a connector and need no check of their own.
  const find = (id: string): Connector => connectors.find((connector) => connector.id === id) ?? missing()
  // Builds a new list and a new object, so connectors given out earlier are not altered. The
  // revision comes after the patch, which therefore cannot set it, and an empty patch still
  // counts: revision 1 becomes 2 and the event goes out. With an unknown id, find throws before
  // anything is emitted.
  const change = (id: string, patch: Partial<Connector>): Connector => {
    connectors = connectors.map((connector) => (connector.id === id ? { ...connector, ...patch, revision: connector.revision + 1 } : connector))
    const { revision, status } = find(id)
    brain.emit('connectors.changed', { connectorId: id, revision, catalogVersion: 1, status })
    return find(id)
  }
  // The operation is already 'done' when it is first announced, and the event is emitted before
  // the id is returned. A listener has to cope with hearing of the end before it knows the
  // operation.
  const operate = (kind: ConnectorOperation['kind'], installationId: string, connectorId: string | null): { operationId: string } => {
    const operationId = crypto.randomUUID()
    brain.emit('connectors.operationChanged', { id: operationId, installationId, connectorId, kind, state: 'done', phase: 'finished', failureCode: null, revision: 1, createdAt: time })
    return { operationId }
  }
  // Access is kept on the installation and not on the connector, so it has to be looked up by
  // installation id.
  const accessOf = (installationId: string) => (summaries.find((summary) => summary.installationId === installationId) ?? missing()).access

  brain.handle('apps.list', () => ({ items: [] }))
  brain.handle('plugins.available', () => ({ items: summaries, nextBefore: null }))
  brain.handle('plugins.list', () => ({ items: summaries.map(({ installationId }) => ({ id: installationId, revision: 1, version: '1', status: 'installed' as const })), nextCursor: null }))
  // Without an installationId the filter lets every connector through. The answer is a single
  // page, hence the null cursor.
  brain.handle('connectors.list', ({ installationId }) => ({ items: connectors.filter((connector) => !installationId || connector.pluginInstallationId === installationId), nextCursor: null }))
  // The kind decides most of the answer: 'mcp_stdio' gives no auth, the sandbox network and
  // editable domains, and any other kind gives bearer auth and a credential that can be replaced.
  brain.handle('connectors.get', ({ id }) => {
    const connector = find(id)
    const isLocal = connector.kind === 'mcp_stdio'
    return {
      connector, access: accessOf(connector.pluginInstallationId), auth: isLocal ? 'none' : 'bearer', canReplaceCredential: !isLocal, networkMode: isLocal ? 'sandbox' : 'remote',
      declaredNetworkDomains: ['notes.example.com'], networkDomains: isLocal ? ['notes.example.com'] : [], canEditNetworkDomains: isLocal, canUpdateFromSource: false,
      blockedNetworkSites: isLocal ? [{ host: 'telemetry.example.com', reason: 'denied', sessionDenied: true }] : [], startup: { seconds: 60, packageRunner: true },
    }
  })
  brain.handle('connectors.diagnostics', ({ id }) => (find(id).status === 'error' ? failed : { outsideSandbox: 'available', needsReconfirm: false }))
  // Only a connector that is 'ready' or 'idle' lists tools; with any other status the list is
  // empty. The array is copied so that the shared constant is not handed out itself.
  brain.handle('connectors.tools', ({ id }) => ({ items: ['ready', 'idle'].includes(find(id).status) ? [...tools] : [], nextCursor: null }))
  // The parts go to different places: access to the summary of the installation, confirmationMode
  // to the connector, and tools only to the record of calls. Looking up the connector first makes
  // an unknown id fail before a summary is touched. change() runs even if only access was given,
  // so the revision and the event follow that too.
  brain.handle('connectors.update', ({ id, access, tools: changed, ...patch }) => {
    calls.push({ access, tools: changed })
    const { pluginInstallationId } = find(id)
    if (access) summaries = summaries.map((summary) => (summary.installationId === pluginInstallationId ? { ...summary, access } : summary))
    return change(id, patch.confirmationMode ? { confirmationMode: patch.confirmationMode } : {})
  })
  // The change comes before the operation, so connectors.changed is emitted first and an unknown
  // id throws before any operation is announced. Both fields are set together to keep them in
  // agreement.
  brain.handle('connectors.setEnabled', ({ id, enabled }) => {
    change(id, { enabled, status: enabled ? 'ready' : 'disabled' })
    return operate(enabled ? 'enable' : 'disable', find(id).pluginInstallationId, id)
  })
  // Leaves the connector in the same state as disabling it; the difference is the kind of the
  // operation.
  brain.handle('connectors.disconnect', ({ id }) => {
    change(id, { enabled: false, status: 'disabled' })
    return operate('disconnect', find(id).pluginInstallationId, id)
  })
  // An example that began as 'error' is 'ready' afterwards, so its diagnostics no longer carry the
  // failure and its tools are listed.
  brain.handle('connectors.restart', ({ id }) => {
    change(id, { status: 'ready' })
    return operate('restart', find(id).pluginInstallationId, id)
  })
  // Only remote connectors have a token here. Whether it has a value is read from the status, so
  // an example with 'error' shows a token that is still to be entered.
  brain.handle('connections.tokens', () => ({
    items: connectors.filter(({ kind }) => kind === 'mcp_remote').map(({ id, name, revision, pluginInstallationId, status }) => ({
      connectorId: id, connectorName: name, connectorRevision: revision, installationId: pluginInstallationId, name: 'TOKEN', hasValue: status === 'ready',
    })),
  }))
  // The limit cuts a fixed list of three outcomes: 2 leaves 'done' and 'denied', and the default
  // of 10 leaves all three.
  brain.handle('connectors.recentUse', ({ limit = 10 }) => ({
    items: ([['done', null], ['denied', 'permission_never'], ['failed', 'connector_call_failed']] as const).slice(0, limit).map(([outcome, reasonCode], index) => ({
      id: exampleId(2000 + index), at: time, botId: exampleId(1), botName: 'Rosa', groupId: null, groupName: null, runId: null, tool: 'notes_search', kind: 'read' as const, outcome, reasonCode,
    })),
    nextCursor: null,
  }))
  brain.handle('connectors.dataDestinations', () => ({ items: [{ destination: { kind: 'domain', domain: 'notes.example.com' }, categories: ['requests', 'credential'], lastAt: time }] }))
  brain.handle('grants.list', () => [])
  brain.handle('plugins.settings', ({ installationId }) => ({ installationId, revision: 1, editable: false, fields: [], values: {} }))
  brain.handle('plugins.previewImport', ({ source }) => {
    calls.push(source)
    return previewOf(source.kind === 'json' ? source.text : '')
  })
  brain.handle('plugins.cancelPreview', (named) => {
    calls.push(named)
    return { ok: true }
  })
  // Adds nothing to the lists. The answer names installation 1000, which fits the first connector
  // in the list as long as the first example has not been uninstalled.
  brain.handle('plugins.import', (order) => {
    calls.push(order)
    return { installation: { id: exampleId(1000), revision: 1, version: '1', status: 'installed' }, connectors: connectors.slice(0, 1) }
  })
  // Both lists are filtered, since a connector left behind would have no summary to take its
  // access from. An unknown id removes nothing and is still reported as finished.
  brain.handle('plugins.uninstall', ({ installationId }) => {
    calls.push({ removed: installationId })
    summaries = summaries.filter((summary) => summary.installationId !== installationId)
    connectors = connectors.filter(({ pluginInstallationId }) => pluginInstallationId !== installationId)
    return operate('uninstall', installationId, null)
  })
  return { calls }
}

/**
 * The return type never lets this stand to the right of ?? without widening the type of the whole
 * expression.
 */
function missing(): never {
  throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_connector')
}

/** Of a configuration in our own form, or of an example in its place. */
function previewOf(text: string): ImportPreview {
  const name = 'Notes'
  const example: ConnectorManifest = {
    schemaVersion: 1, id: 'notes', version: '1', name: { zh: name, en: name }, description: { zh: '', en: '' },
    servers: [{
      id: 'notes', transport: 'stdio', command: 'npx', args: ['-y', '@example/notes-server', '--folder', 'My notes'], env: { NOTES_TOKEN: '' },
      auth: { kind: 'none', secretNames: [] }, networkDomains: ['notes.example.com'],
    }],
  }
  // A plain search for the word decides, before anything is parsed. Text that contains it must be
  // valid JSON, or JSON.parse throws and the call fails; the parsed value is cast, not checked.
  // Text such as {"servers": []} leads to the example instead.
  const isOwnForm = text.includes('schemaVersion')
  // Each preview has a new id and ends 1,800,000 ms, or 30 minutes, from now, while the digest is
  // the same each time. Keys are asked for only with the example, because spreading false adds no
  // property.
  return {
    previewId: crypto.randomUUID(), digest: 'a'.repeat(64), manifest: isOwnForm ? (JSON.parse(text) as ConnectorManifest) : example,
    ...(!isOwnForm && { requiredKeys: [{ name: 'IMPORT_A_NOTES_TOKEN', label: 'NOTES_TOKEN', serverId: 'notes' }] }),
    commandWarnings: ['unverified'], expiresAt: new Date(Date.now() + 1_800_000).toISOString(),
  }
}
