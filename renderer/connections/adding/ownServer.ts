import { ConnectorStartupWaitSchema } from '#contract/connectors/connector.ts'
import { ConnectorAllowedSiteSchema, connectorEndpointSite, ConnectorNetworkSiteSchema } from '#contract/permissions/site.ts'
import { type ConnectorManifest, ConnectorEnvNameSchema, type ManifestServer, secretReference } from '#contract/plugins/manifest.ts'
import { SecretNameSchema } from '#contract/secrets/secret.ts'

import { parseCommand, remoteUrl } from './commandLine.ts'

const MOST_SITES = 64

export type OwnServerFault = 'folder' | 'timeout' | 'url' | 'key' | 'command' | 'variables' | 'sites'

export interface Variable {
  name: string
  value: string
}

/** What the person filled in about one server of their own. */
export interface OwnServer {
  /** A command line, or an address. */
  target: string
  online: boolean
  name: string
  auth: 'none' | 'bearer' | 'oauth'
  key: string
  /** Of a secret that is saved already. */
  savedKey: string
  /** In place of those in the command line. */
  args: readonly string[] | undefined
  variables: readonly Variable[]
  sites: string
  cwd: string
  timeout: string
}

/** The configuration of one server, in the form in which everything is imported; or what is wrong with it. */
export function ownServerManifest(form: OwnServer): ConnectorManifest | OwnServerFault {
  const startupTimeoutSec = form.timeout.trim() === '' ? undefined : ConnectorStartupWaitSchema.safeParse(Number(form.timeout)).data
  if (form.timeout.trim() !== '' && startupTimeoutSec === undefined) return 'timeout'
  const read = form.online ? remoteServer(form) : localServer(form)
  if (typeof read === 'string') return read
  const { summary, server } = read
  const name = form.name.trim() || summary
  return {
    schemaVersion: 1,
    id: `custom.${crypto.randomUUID()}`,
    version: '1',
    name: { zh: name, en: name },
    description: { zh: summary, en: summary },
    servers: [{ ...server, ...(startupTimeoutSec !== undefined && { startupTimeoutSec }) }],
  }
}

interface Read {
  summary: string
  server: ManifestServer
}

function remoteServer({ target, auth, key, savedKey }: OwnServer): Read | OwnServerFault {
  const url = remoteUrl(target)
  if (!url) return 'url'
  const saved = SecretNameSchema.safeParse(savedKey.trim().toUpperCase()).data
  const value = key.trim() || (saved ? secretReference(saved) : '')
  if (auth === 'bearer' && !/^[^\s\0]+$/.test(value)) return 'key'
  const site = ConnectorNetworkSiteSchema.safeParse(connectorEndpointSite(url)).data
  return {
    summary: url.host,
    server: {
      id: 'custom',
      transport: 'http',
      url: url.href,
      auth: { kind: auth, secretNames: [] },
      headers: auth === 'bearer' ? { Authorization: `Bearer ${value}` } : {},
      networkDomains: site ? [site] : [],
    },
  }
}

function localServer({ target, args, variables, sites, cwd }: OwnServer): Read | OwnServerFault {
  const parsed = parseCommand(target)
  if (!parsed) return 'command'
  const used = variables.filter(({ name, value }) => name || value)
  const names = new Set(used.map(({ name }) => name))
  if (names.size < used.length || used.some(({ name }) => !ConnectorEnvNameSchema.safeParse(name).success)) return 'variables'
  const networkDomains = sites.split(/[\s,]+/).filter(Boolean)
  if (networkDomains.length > MOST_SITES || networkDomains.some((site) => !ConnectorAllowedSiteSchema.safeParse(site).success)) return 'sites'
  return {
    summary: parsed.name,
    server: {
      id: 'custom',
      transport: 'stdio',
      command: parsed.command,
      args: [...(args ?? parsed.args)],
      env: Object.fromEntries(used.map(({ name, value }) => [name, value])),
      auth: { kind: 'none', secretNames: [] },
      networkDomains,
      ...(cwd.trim() && { cwd: cwd.trim() }),
    },
  }
}
