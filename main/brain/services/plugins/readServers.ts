import * as z from 'zod'

import { connectorEndpointSite, ConnectorNetworkSiteSchema } from '#contract/permissions/site.ts'
import { type ConnectorManifest, ConnectorManifestSchema, type ManifestServer, ManifestServerSchema } from '#contract/plugins/manifest.ts'

import { importRefusal } from './refusal.ts'

/** What a configuration says of its servers, with the keys still in it. */
export interface ReadServers {
  readonly manifest: ConnectorManifest
  readonly hasVersion: boolean
  /** It says more than is imported. */
  readonly hasIgnored: boolean
}

type Fields = Readonly<Record<string, unknown>>

const fields = z.record(z.string(), z.unknown())

/** What other programs note for themselves; it changes nothing about how a server is started. */
const METADATA = new Set([
  'name', 'title', 'description', 'icon', 'icons', 'version', 'gallery', 'disabled', 'enabled', 'trust', 'autoApprove', 'alwaysAllow', 'disabledTools',
  'enabledTools', 'tools', 'timeout', 'tool_timeout_sec', 'dev',
])
const KNOWN = new Set(['type', 'transport', 'command', 'args', 'env', 'cwd', 'url', 'serverUrl', 'httpUrl', 'headers', 'startupTimeoutSec'])

/** Reads a configuration as people copy it: our own form, a map of servers as most programs have it, or one server alone. */
export function readServers(text: string): ReadServers {
  const whole = fields.safeParse(parse(text))
  if (!whole.success) throw importRefusal('connector_paste_shape')
  if (whole.data['schemaVersion'] !== undefined) return { manifest: ownForm(whole.data), hasVersion: true, hasIgnored: false }
  const map = whole.data['mcpServers'] ?? whole.data['servers']
  return serversOf(map === undefined ? { [nameOf(whole.data)]: whole.data } : map)
}

/** The same from a package, whose servers are a map already. */
export function serversOf(map: unknown, about: Partial<Pick<ConnectorManifest, 'id' | 'version' | 'name' | 'description'>> = {}): ReadServers {
  const servers = Object.entries(fields.safeParse(map).data ?? {})
  if (map !== undefined && !fields.safeParse(map).success) throw importRefusal('connector_paste_shape')
  const read = servers.map(([id, server]) => readServer(id, server))
  const name = servers.map(([id]) => id).join(', ').slice(0, 200) || 'MCP'
  const manifest: ConnectorManifest = {
    schemaVersion: 1, id: name, version: '0.0.0', name: { zh: name, en: name }, description: { zh: '', en: '' }, ...about, servers: read.map(({ server }) => server),
  }
  return { manifest, hasVersion: about.version !== undefined, hasIgnored: read.some(({ hasIgnored }) => hasIgnored) }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text.replace(/^\uFEFF/, ''))
  } catch {
    throw importRefusal('connector_paste_json')
  }
}

/** The form that our own pages write. */
function ownForm(whole: Fields): ConnectorManifest {
  const { data, error } = ConnectorManifestSchema.safeParse(whole)
  if (data && data.servers.length > 0) return data
  const field = error?.issues.map(({ path }) => String(path[2])).find((name) => Object.hasOwn(faults, name))
  throw importRefusal(faults[field ?? ''] ?? 'connector_paste_shape')
}

/** Of one server without a name: what it starts, or where it is. */
function nameOf({ name, command, url }: Fields): string {
  if (typeof name === 'string' && name.trim()) return name.trim().slice(0, 200)
  const host = typeof url === 'string' && URL.parse(url)?.hostname
  return host || (typeof command === 'string' && command.split(/[\\/]/).at(-1)?.slice(0, 200)) || 'MCP'
}

function readServer(id: string, given: unknown): { server: ManifestServer; hasIgnored: boolean } {
  const { data: server } = fields.safeParse(given)
  if (!server) throw importRefusal('connector_paste_shape')
  if (Object.keys(server).some((name) => !KNOWN.has(name) && !METADATA.has(name))) throw importRefusal('connector_paste_unknownField')
  const url = server['url'] ?? server['serverUrl'] ?? server['httpUrl']
  const type = server['type'] ?? server['transport'] ?? (url === undefined ? 'stdio' : 'http')
  if ((url === undefined) === (server['command'] === undefined)) throw importRefusal('connector_paste_target')
  if (typeof type !== 'string' || !(url === undefined ? /^stdio$/i : /^(?:http|sse|streamable-?_?http)$/i).test(type)) throw importRefusal('connector_paste_transport')
  const common = { id, ...(server['startupTimeoutSec'] !== undefined && { startupTimeoutSec: server['startupTimeoutSec'] }) }
  const raw = url === undefined ? localServer(common, server) : remoteServer(common, url, server)
  const { data, error } = ManifestServerSchema.safeParse(raw)
  if (!data) throw importRefusal(faults[String(error.issues[0]?.path[0])] ?? 'connector_paste_shape')
  return { server: data, hasIgnored: Object.keys(server).some((name) => METADATA.has(name)) }
}

const faults: Readonly<Record<string, Parameters<typeof importRefusal>[0]>> = {
  command: 'connector_paste_command', args: 'connector_paste_arguments', env: 'connector_paste_variables', cwd: 'connector_paste_workingDirectory',
  url: 'connector_paste_url', headers: 'connector_paste_headers', startupTimeoutSec: 'connector_paste_timeout', networkDomains: 'connector_paste_sites',
}

const localServer = (common: object, { command, args = [], env = {}, cwd }: Fields): object => ({
  ...common, transport: 'stdio', command, args, env: texts(env), ...(cwd !== undefined && { cwd }), auth: { kind: 'none', secretNames: [] }, networkDomains: [],
})

function remoteServer(common: object, address: unknown, { headers = {} }: Fields): object {
  const url = typeof address === 'string' ? URL.parse(address) : null
  if (!url) throw importRefusal('connector_paste_url')
  const { data: site } = ConnectorNetworkSiteSchema.safeParse(connectorEndpointSite(url))
  const sent = texts(headers)
  const hasKey = typeof sent === 'object' && sent !== null && Object.keys(sent).some((name) => name.toLowerCase() === 'authorization')
  return { ...common, transport: 'http', url: address, headers: sent, auth: { kind: hasKey ? 'bearer' : 'none', secretNames: [] }, networkDomains: site ? [site] : [] }
}

/** People write numbers and yes or no where texts belong. */
const texts = (map: unknown): unknown => {
  const { data } = z.record(z.string(), z.union([z.string(), z.number(), z.boolean()]).transform(String)).safeParse(map)
  return data ?? map
}
