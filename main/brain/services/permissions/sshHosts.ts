import { readdir, readFile, realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join, resolve } from 'node:path'

import type { SshHostEntry, SshHostList } from '#contract/permissions/sshHostList.ts'
import { SshHostAliasSchema, SshIdentityFileSchema, type SshHostsSettings } from '#contract/permissions/sshHosts.ts'
import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import { unlessMissing } from '#platform/base/systemError.ts'

import type { Brain } from '../../brain.ts'

const MAX_HOSTS = 64
const MAX_IDENTITIES = 200
const MAX_FILES = 40

/** What says where a host is and how to sign in. Everything else can start programs, or weakens what protects the connection. */
const HARMLESS = /^(?:hostname|port|user|identityfile|identitiesonly|addkeystoagent|usekeychain|serveraliveinterval|serveralivecountmax|connecttimeout|compression|loglevel|addressfamily|preferredauthentications|hostkeyalgorithms|pubkeyauthentication)$/i

interface Block {
  /** A host has to match each of these lines: in an included file also those above it. */
  readonly lines: readonly (readonly string[])[]
  readonly options: [keyword: string, value: string][]
}

type Fault = Pick<SshHostEntry, 'reason' | 'option'>

/** Where the configuration is read, and the real folders in which Bots may have written what it includes. */
export interface SshPlaces {
  readonly home: string
  readonly workplaces: readonly string[]
}

/** Where a host is, and the key that opens it. */
export interface SshTarget {
  readonly hostname: string
  readonly port: number
  readonly user: string | undefined
  /** The real path of the private key, and of the file in which SSH keeps the keys of hosts. */
  readonly key: string
  readonly knownHosts: string
  /** The key has a passphrase, which only the person's agent knows. */
  readonly isLocked: boolean
}

export const sshPlacesOf = ({ store, dataDir }: Pick<Brain, 'store' | 'dataDir'>): SshPlaces =>
  ({ home: homedir(), workplaces: [dataDir, ...store.workingFolders.paths()] })

/** One host of the configuration; it has a target when commands can use it. */
export async function findSshHost(alias: string, settings: SshHostsSettings, places: SshPlaces): Promise<{ entry: SshHostEntry; target?: SshTarget } | undefined> {
  if (!SshHostAliasSchema.safeParse(alias).success) return undefined
  const folder = join(places.home, '.ssh')
  const blocks: Block[] = []
  const text = await readFile(join(folder, 'config'), 'utf8').catch(() => undefined)
  const fault = text === undefined ? undefined : await readBlocks(text, places, blocks, { files: 0 }).catch((): Fault => ({ reason: 'other' }))
  if (!hostsIn(blocks).includes(alias)) return undefined
  const entry = entryOf(alias, blocks, fault, settings[alias], folder)
  const options = optionsFor(alias, blocks)
  const valueOf = (wanted: string): string | undefined => options.find(([keyword]) => keyword.toLowerCase() === wanted)?.[1]
  const hostname = (valueOf('hostname') ?? alias).replaceAll('%h', alias).toLowerCase()
  const port = Number(valueOf('port') ?? 22)
  const [key = entry.identity && join(folder, entry.identity)] = keysOf(options, folder)
  const isPlain = /^[a-z0-9][a-z0-9.-]{0,252}$/.test(hostname) && Number.isInteger(port) && port > 0 && port <= 65_535
  if (entry.status !== 'ready' || !isPlain || key === undefined) return { entry }
  const [realKey, knownHosts] = await Promise.all([realTarget(key), realTarget(join(folder, 'known_hosts'))])
  return { entry, target: { hostname, port, user: valueOf('user'), key: realKey, knownHosts, isLocked: await isLocked(realKey) } }
}

/** The hosts that the person's own SSH configuration names. Addresses and the places of keys stay here. */
export async function readSshHosts(settings: SshHostsSettings | undefined = {}, places: SshPlaces): Promise<SshHostList> {
  if (process.platform === 'win32') return { hosts: [], identities: [], unavailable: 'unsupported_platform' }
  const folder = join(places.home, '.ssh')
  const identities = await identitiesIn(folder)
  const blocks: Block[] = []
  let fault: Fault | undefined
  try {
    const text = await unlessMissing(readFile(join(folder, 'config'), 'utf8'))
    if (text === undefined) return { hosts: [], identities, configured: false }
    fault = await readBlocks(text, places, blocks, { files: 0 })
  } catch {
    return { hosts: [], identities, unavailable: 'configuration_unavailable' }
  }
  const hosts = hostsIn(blocks).slice(0, MAX_HOSTS).map((alias) => entryOf(alias, blocks, fault, settings[alias], folder))
  return { hosts, identities, configured: true }
}

function entryOf(alias: string, blocks: readonly Block[], everywhere: Fault | undefined, chosen: SshHostsSettings[string] | undefined, folder: string): SshHostEntry {
  const options = optionsFor(alias, blocks)
  const keys = keysOf(options, folder)
  const fault = everywhere ?? options.map(faultOf).find((found) => found !== undefined) ?? (keys.some((key) => !isInside(folder, key)) ? { reason: 'identity_outside_ssh' as const } : undefined)
  const { enabled = false, identity } = chosen ?? {}
  const hasKey = keys.length > 0
  const status = fault ? 'unsupported' : hasKey || identity !== undefined ? 'ready' : 'needs_key'
  return { alias, status, ...fault, enabled, hasKey, ...(identity !== undefined && { identity }) }
}

/** The hosts that the configuration names, each once. */
const hostsIn = (blocks: readonly Block[]): string[] =>
  [...new Set(blocks.flatMap(({ lines }) => (lines.at(-1) ?? []).filter((name) => SshHostAliasSchema.safeParse(name).success && isFor(name, lines))))]

const isFor = (name: string, lines: Block['lines']): boolean => lines.every((patterns) => matches(name, patterns))

/** Of several with one name, the first counts. */
const optionsFor = (alias: string, blocks: readonly Block[]) => blocks.filter(({ lines }) => isFor(alias, lines)).flatMap((block) => block.options)

const keysOf = (options: Block['options'], folder: string): string[] =>
  options.filter(([keyword]) => keyword.toLowerCase() === 'identityfile').map(([, value]) => resolve(folder, value.replace(/^~(?=\/)/, dirname(folder))))

function faultOf([keyword, value]: readonly [string, string]): Fault | undefined {
  if (/^proxy/i.test(keyword)) return /^none$/i.test(value) ? undefined : { reason: 'proxy' }
  if (/^stricthostkeychecking$/i.test(keyword)) return /^(?:yes|ask)$/i.test(value) ? undefined : { reason: 'strict_host_key' }
  if (/^user$/i.test(keyword) && !/^[\w.-]+$/.test(value)) return { reason: 'user' }
  return HARMLESS.test(keyword) ? undefined : { reason: 'option', ...(/^[A-Za-z][A-Za-z0-9]{0,63}$/.test(keyword) && { option: keyword }) }
}

/** Adds what a configuration holds; gives what keeps all of it from being understood. All of it is only for hosts that match the `around` lines. */
async function readBlocks(text: string, places: SshPlaces, blocks: Block[], seen: { files: number }, around: Block['lines'] = []): Promise<Fault | undefined> {
  let current: Block = { lines: around, options: [] }
  blocks.push(current)
  for (const line of text.split(/\r?\n/)) {
    const [, keyword = '', rest = ''] = /^\s*([^\s=#]+)(?:\s*=\s*|\s+)(.*?)\s*$/.exec(line) ?? []
    const value = rest.replace(/^"(.*)"$/, '$1')
    if (/^match$/i.test(keyword)) return { reason: 'match' }
    if (/^host$/i.test(keyword)) {
      current = { lines: [...around, value.split(/\s+/)], options: [] }
      blocks.push(current)
    } else if (/^include$/i.test(keyword)) {
      const fault = await include(value, places, blocks, seen, current.lines)
      if (fault) return fault
    } else if (keyword !== '') {
      current.options.push([keyword, value])
    }
  }
  return undefined
}

async function include(value: string, places: SshPlaces, blocks: Block[], seen: { files: number }, around: Block['lines']): Promise<Fault | undefined> {
  const { home, workplaces } = places
  for (const name of value.split(/\s+/)) {
    const wanted = resolve(home, '.ssh', name.replace(/^~(?=\/)/, home))
    // Only the last part of a path may stand for several files.
    const folder = dirname(wanted)
    const names = (await unlessMissing(readdir(folder))) ?? []
    for (const file of names.map((each) => join(folder, each)).filter((each) => matches(each, [wanted])).sort()) {
      const real = await realpath(file)
      if (!isInside(await realpath(home), real)) return { reason: 'include_outside_home' }
      if (workplaces.some((workplace) => isInside(workplace, real))) return { reason: 'include_in_workspace' }
      if (++seen.files > MAX_FILES) return { reason: 'other' }
      const fault = await readBlocks(await readFile(file, 'utf8'), places, blocks, seen, around)
      if (fault) return fault
    }
  }
  return undefined
}

function matches(name: string, patterns: readonly string[]): boolean {
  const fits = (pattern: string): boolean => new RegExp(`^${pattern.replaceAll(/[.+^${}()|[\]\\]/g, '\\$&').replaceAll('*', '.*').replaceAll('?', '.')}$`).test(name)
  return patterns.some((pattern) => !pattern.startsWith('!') && fits(pattern)) && !patterns.some((pattern) => pattern.startsWith('!') && fits(pattern.slice(1)))
}

const KEY_HEADER = '-----BEGIN OPENSSH PRIVATE KEY-----'
/** How the content of one begins that no cipher protects. */
const UNLOCKED = 'b3BlbnNzaC1rZXktdjEAAAAABG5vbm'

/** Whether a private key is encrypted. What can't be read will be told by SSH itself. */
async function isLocked(path: string): Promise<boolean> {
  const text = await readFile(path, 'utf8').catch(() => '')
  const [, body] = text.split(KEY_HEADER)
  return body === undefined ? /\bENCRYPTED\b/.test(text) : !body.trim().startsWith(UNLOCKED)
}

/** Private keys, known by the public ones beside them. */
async function identitiesIn(folder: string): Promise<string[]> {
  const names = new Set((await unlessMissing(readdir(folder)).catch(() => undefined)) ?? [])
  return [...names].filter((name) => names.has(`${name}.pub`) && SshIdentityFileSchema.safeParse(name).success).sort().slice(0, MAX_IDENTITIES)
}
