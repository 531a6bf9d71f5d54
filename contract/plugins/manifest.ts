/*
 * Defines the normalised form of a server configuration and the placeholder syntax that lets its
 * strings refer to stored secrets. The transport field selects which shape a server must have, and
 * the manifest requires server ids to be unique. The helpers at the end write, list and fill in
 * placeholders, and the schemas do not call them.
 */
import * as z from 'zod'

import { bilingual } from '../common/bilingual.ts'
import { maxLength } from '../common/maxLength.ts'
import { connectorServerId, ConnectorStartupWaitSchema } from '../connectors/connector.ts'
import { ConnectorNetworkSiteSchema } from '../permissions/site.ts'
import { SecretNameSchema } from '../secrets/secret.ts'
import { plainName } from './installation.ts'

/** The largest configuration that can be pasted, in bytes. */
export const CONNECTOR_IMPORT_MAX_BYTES = 256 * 1024

/** A variable that a server's command may be given. */
export const ConnectorEnvNameSchema = z.string().regex(/^[A-Za-z_]\w{0,63}$/)

/**
 * Shared by environment values and headers; headers also refuse NUL and line breaks, which could
 * otherwise end a header early.
 */
const value = z.string().check(maxLength(16_384))

/**
 * Spread into both transports. Each is strict, so a stdio server that also has a url is refused.
 */
const server = {
  id: connectorServerId,
  auth: z.strictObject({ kind: z.enum(['none', 'bearer', 'oauth']), secretNames: z.array(SecretNameSchema).max(64) }),
  networkDomains: z.array(ConnectorNetworkSiteSchema).max(64),
  startupTimeoutSec: ConnectorStartupWaitSchema.optional(),
}

/** A value may name a stored key instead of holding it: see `secretReference`. */
export const ManifestServerSchema = z.discriminatedUnion('transport', [
  z.strictObject({
    ...server,
    transport: z.literal('stdio'),
    command: z.string().min(1).check(maxLength(4096)),
    args: z.array(z.string().check(maxLength(4096))).max(64),
    env: z.record(ConnectorEnvNameSchema, value).refine((env) => Object.keys(env).length <= 64),
    cwd: z.string().min(1).check(maxLength(4096)).optional(),
  }),
  z.strictObject({
    ...server,
    transport: z.literal('http'),
    url: z
      .url({ protocol: /^https?$/, abort: true })
      .check(maxLength(4096))
      .refine((link) => {
        const { username, password } = new URL(link)
        return username === '' && password === ''
      }),
    headers: z.record(z.string().regex(/^[\w!#$%&'*+.^`|~-]{1,200}$/), value.regex(/^[^\0\r\n]*$/)).refine((headers) => Object.keys(headers).length <= 64),
  }),
])
export type ManifestServer = z.infer<typeof ManifestServerSchema>

/** The one form that every configuration of servers is brought into. */
export const ConnectorManifestSchema = z.strictObject({
  schemaVersion: z.literal(1),
  id: z.string().min(1).check(maxLength(200)),
  version: z.string().check(maxLength(200)),
  name: plainName,
  description: bilingual(4096),
  servers: z
    .array(ManifestServerSchema)
    .max(100)
    .refine((servers) => new Set(servers.map(({ id }) => id)).size === servers.length),
})
export type ConnectorManifest = z.infer<typeof ConnectorManifestSchema>

/**
 * The backslash keeps the first "${" literal, so TOKEN gives ${secret:TOKEN}. The name isn't
 * checked: one outside the pattern below gives text that the other two helpers pass over.
 */
export const secretReference = (name: string): string => `\${secret:${name}}`

/**
 * Global because matchAll and replaceAll throw without that flag. Using test or exec on this
 * shared object would carry lastIndex from one call to the next.
 */
const references = /\$\{secret:([A-Z][A-Z0-9_]{0,63})\}/g

/**
 * Names come in order of appearance, and repeats are kept.
 */
export const referencedSecrets = (value: string): string[] => Array.from(value.matchAll(references), ([, name = '']) => name)

/**
 * A callback inserts the secret literally; in a replacement string, "$&" would be expanded.
 * Inserted text isn't scanned again.
 */
export const replaceReferences = (value: string, secretOf: (name: string) => string): string =>
  value.replaceAll(references, (_reference, name: string) => secretOf(name))
