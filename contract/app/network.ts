import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'

const MAX_ADDRESS_LENGTH = 2_048
const REFUSAL = 'HTTP(S) proxy address required'

/** The proxy behind a text, when it names one: scheme and host, perhaps a port, a user name and a password. */
function parseProxyAddress(text: string): URL | undefined {
  const url = /[\s\p{Cc}]/u.test(text) ? null : URL.parse(text)
  if (!url || !/^https?:$/.test(url.protocol) || url.hostname === '' || url.pathname !== '/') return undefined
  if (/[?#]/.test(url.href) || url.href.length > MAX_ADDRESS_LENGTH) return undefined
  try {
    decodeURIComponent(url.username + url.password)
    return url
  } catch {
    return undefined
  }
}

const address = z.string().min(1).check(maxLength(MAX_ADDRESS_LENGTH))

/** A proxy as a person enters it; it may carry a user name and a password. */
export const ProxyAddressSchema = address.refine((text) => parseProxyAddress(text) !== undefined, REFUSAL)

/** A proxy as it may be shown. */
export const PublicProxyAddressSchema = address.refine((text) => {
  const url = parseProxyAddress(text)
  return url?.username === '' && url.password === ''
}, REFUSAL)

export const NetworkProxyConfigSchema = z
  .strictObject({
    enabled: z.boolean(),
    address: PublicProxyAddressSchema.nullable(),
    /** A user name and a password are kept for this proxy. */
    hasCredentials: z.boolean(),
  })
  .refine((config) => config.address !== null || (!config.enabled && !config.hasCredentials))
export type NetworkProxyConfig = z.infer<typeof NetworkProxyConfigSchema>

export const NetworkProxySetSchema = z.strictObject({
  enabled: z.boolean(),
  /** Null clears the address; absent keeps it. */
  address: ProxyAddressSchema.nullable().optional(),
  clearCredentials: z.boolean().optional(),
})
export type NetworkProxySet = z.infer<typeof NetworkProxySetSchema>

export const NetworkProxyTestSchema = z.strictObject({
  ok: z.boolean(),
  reason: z.enum([
    'connected',
    'disabled',
    'proxy_unavailable',
    'proxy_auth_failed',
    'credentials_unavailable',
    'destination_unavailable',
    'timeout',
  ]),
  address: PublicProxyAddressSchema.nullable(),
})
export type NetworkProxyTest = z.infer<typeof NetworkProxyTestSchema>
