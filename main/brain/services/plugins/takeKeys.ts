import type { ConnectorManifest, ManifestServer } from '#contract/plugins/manifest.ts'
import { referencedSecrets, replaceReferences, secretReference } from '#contract/plugins/manifest.ts'
import type { ImportPreview } from '#contract/plugins/methods.ts'
import { looksLikeCredential, looksLikeCredentialName, looksLikeCredentialValue } from '#contract/secrets/credential.ts'

import { keyPrefix } from '../connectors/keys.ts'
import { importRefusal } from './refusal.ts'

/** A configuration whose keys are kept beside it and no longer in it. */
export interface KeyedManifest {
  readonly manifest: ConnectorManifest
  /** The values that it held, by the names that it now calls them by. */
  readonly held: ReadonlyMap<string, string>
  readonly requiredKeys: NonNullable<ImportPreview['requiredKeys']>
  readonly plainFields: NonNullable<ImportPreview['plainFields']>
  readonly savedKeys: NonNullable<ImportPreview['savedKeys']>
}

/** What stands where a key is to be put: nothing, a variable of the shell, an input of another program, or a hint. */
const PLACEHOLDER = /^(?:|\$\w+|\$\{(?!secret:)[^}]*\}|%\w+%|<[^>]*>|\.{3,}|x{3,}|(?:your|my|insert|enter|replace|add)[-_ ].*|.*[-_ ]here|changeme)$/i

/** Before the key itself in many headers. */
const SCHEME = /^(?:Bearer|Basic|Token) +/i

const MAX_KEYS = 64

/**
 * Takes every key out of a configuration. `id` marks their names as those of one import; `hasSaved` tells which of the
 * person's own secrets there are.
 */
export function takeKeys({ servers, ...about }: ConnectorManifest, id: string, { hasSaved, moveCommandKeyTo }: { hasSaved: (name: string) => boolean; moveCommandKeyTo?: string | undefined }): KeyedManifest {
  const held = new Map<string, string>()
  const requiredKeys: KeyedManifest['requiredKeys'] = []
  const plainFields: KeyedManifest['plainFields'] = []
  const savedKeys: KeyedManifest['savedKeys'] = []

  const changed = servers.map((given, index) => {
    const server = given.transport === 'stdio' ? withoutCommandKey(given, moveCommandKeyTo) : given
    if (server.transport === 'http' && hasKeyInAddress(server.url)) throw importRefusal('connector_url_credential_unsupported')
    const secretNames = new Set<string>()
    const saved = new Set<string>()
    const nameFor = (label: string): string => {
      const name = keyName(id, servers.length > 1 ? index + 1 : undefined, label, (taken) => secretNames.has(taken))
      secretNames.add(name)
      return name
    }
    const take = (label: string, value: string): string => {
      const field = { label: label.slice(0, 64), serverId: server.id }
      const named = referencedSecrets(value)
      if (named.length > 0) {
        const names = new Map(named.map((name) => [name, name.startsWith(keyPrefix(id)) || hasSaved(name) ? name : nameFor(name)]))
        for (const [name, own] of names) {
          // Those of a package's settings are asked for with them.
          if (name.startsWith(keyPrefix(id))) secretNames.add(name)
          else if (name === own) saved.add(name)
          else requiredKeys.push({ ...field, name: own })
        }
        return replaceReferences(value, (name) => secretReference(names.get(name) ?? name))
      }
      const scheme = SCHEME.exec(value)?.[0] ?? ''
      const key = value.slice(scheme.length).trim()
      if (PLACEHOLDER.test(key) && (key !== '' || looksLikeCredentialName(label))) {
        const name = nameFor(label)
        requiredKeys.push({ ...field, name })
        return scheme + secretReference(name)
      }
      if (!looksLikeCredential(label, value)) return value
      const name = nameFor(label)
      held.set(name, key)
      if (!looksLikeCredentialValue(value)) plainFields.push({ ...field, name })
      return scheme + secretReference(name)
    }
    const values = (map: Readonly<Record<string, string>>) => Object.fromEntries(Object.entries(map).map(([name, value]) => [name, take(name, value)]))
    const own = server.transport === 'stdio' ? { ...server, env: values(server.env) } : { ...server, headers: values(server.headers) }
    if (saved.size > 0) savedKeys.push({ serverId: server.id, names: [...saved] })
    return { ...own, auth: { ...server.auth, secretNames: [...secretNames, ...saved].slice(0, MAX_KEYS) } }
  })
  if (requiredKeys.length > MAX_KEYS || plainFields.length > MAX_KEYS) throw importRefusal('connector_paste_shape')
  return { manifest: { ...about, servers: changed }, held, requiredKeys, plainFields, savedKeys }
}

/** Every program of this computer can read a command line. */
function withoutCommandKey(server: Extract<ManifestServer, { transport: 'stdio' }>, moveTo: string | undefined): typeof server {
  if (looksLikeCredentialValue(server.command)) throw importRefusal('connector_paste_commandCredential')
  const at = server.args.findIndex((argument, index) => keyOf(argument, server.args[index - 1]) !== undefined)
  if (at < 0) return server
  const argument = server.args[at] ?? ''
  const option = server.args[at - 1]
  const key = keyOf(argument, option) ?? ''
  if (moveTo === undefined) throw importRefusal('connector_paste_moveCommandKey')
  if (server.env[moveTo] !== undefined && server.env[moveTo] !== key) throw importRefusal('connector_paste_keyConflict')
  const from = key === argument && option?.startsWith('-') ? at - 1 : at
  return withoutCommandKey({ ...server, args: [...server.args.slice(0, from), ...server.args.slice(at + 1)], env: { ...server.env, [moveTo]: key } }, undefined)
}

/** The key in "--token=KEY", "--token KEY" or "KEY". */
function keyOf(argument: string, option = ''): string | undefined {
  const [, name = '', value = argument] = /^--?([\w-]+)=(.*)$/s.exec(argument) ?? []
  const isNamed = looksLikeCredentialName(name || (option.startsWith('-') && !option.includes('=') ? option : ''))
  if (argument.startsWith('-') && !name) return undefined
  return looksLikeCredentialValue(value) || (isNamed && value !== '' && !PLACEHOLDER.test(value)) ? value : undefined
}

const hasKeyInAddress = (address: string): boolean =>
  Array.from(new URL(address).searchParams).some(([name, value]) => looksLikeCredential(name, value)) || looksLikeCredentialValue(address)

/** Says in which import, and which of its servers, a key belongs, and ends with what the configuration calls it. */
function keyName(id: string, server: number | undefined, label: string, isTaken: (name: string) => boolean): string {
  const start = `${keyPrefix(id)}${server === undefined ? '' : `S${server}_`}`
  const own = label.replaceAll(/[^A-Za-z0-9]+/g, '_').toUpperCase()
  const room = 64 - start.length
  for (let count = 1; ; count++) {
    const end = count === 1 ? '' : `_${count}`
    const name = start + own.slice(0, room - end.length) + end
    if (!isTaken(name)) return name
  }
}

/** Puts the values back that are no secrets. */
export function withPlain({ servers, ...about }: ConnectorManifest, plain: ReadonlyMap<string, string>): ConnectorManifest {
  const replaced = (values: Readonly<Record<string, string>>) =>
    Object.fromEntries(Object.entries(values).map(([name, value]) => [name, referencedSecrets(value).some((key) => plain.has(key)) ? replaceReferences(value, (key) => plain.get(key) ?? '') : value]))
  return {
    ...about,
    servers: servers.map((server) => {
      const auth = { ...server.auth, secretNames: server.auth.secretNames.filter((name) => !plain.has(name)) }
      return server.transport === 'stdio' ? { ...server, auth, env: replaced(server.env) } : { ...server, auth, headers: replaced(server.headers) }
    }),
  }
}
