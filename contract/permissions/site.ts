import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { plainText } from '../common/text.ts'
import { DomainSchema } from './network.ts'

export const CONNECTOR_NETWORK_SITE_MAX_LENGTH = 260

/** A host that a connection wants to reach, with its port unless that is a usual one. */
export const ConnectorNetworkSiteSchema = z
  .string()
  .trim()
  .max(CONNECTOR_NETWORK_SITE_MAX_LENGTH, 'Invalid website host')
  .transform((text, context) => {
    const site = canonicalSite(text)
    if (site !== undefined) return site
    context.addIssue({ code: 'custom', message: 'Invalid website host' })
    return z.NEVER
  })

function canonicalSite(text: string): string | undefined {
  const [, written, digits] = /^([^:/@?#%\\\s]+)(?::(\d{1,5}))?$/.exec(text) ?? []
  const hostname = written === undefined ? undefined : URL.parse(`http://${written}/`)?.hostname.replace(/\.$/, '')
  const host = DomainSchema.safeParse(hostname)
  const port = digits === undefined ? 443 : Number(digits)
  if (!host.success || port < 1 || port > 65_535) return undefined
  return port === 80 || port === 443 ? host.data : `${host.data}:${port}`
}

/** Names that lead into the person's own network, or nowhere. */
const NOT_PUBLIC = /(?:^|\.)(?:localhost|local|lan|internal|home\.arpa|onion|invalid|test|example)$/

/** A site that the person may let a connection reach by itself: a public website by its name. */
export const ConnectorAllowedSiteSchema = ConnectorNetworkSiteSchema.refine((site) => {
  const host = site.replace(/:\d+$/, '')
  return host.includes('.') && !/^\d+(?:\.\d+){3}$/.test(host) && !NOT_PUBLIC.test(host)
}, 'Only public website hostnames are allowed')

/** Why a connection was kept from a site. */
export const ConnectorNetworkRefusalSchema = z.enum(['private', 'ip', 'dns', 'scheme', 'denied', 'unattended', 'timeout', 'limit', 'rate_limit'])
export type ConnectorNetworkRefusal = z.infer<typeof ConnectorNetworkRefusalSchema>

export const ConnectorBlockedSiteSchema = z.strictObject({
  /** As it was asked for, which may be an address that no site can have. */
  host: z.string().regex(/^[a-z0-9.:[\]-]+$/).max(CONNECTOR_NETWORK_SITE_MAX_LENGTH),
  reason: ConnectorNetworkRefusalSchema,
})

/** The site of a connection's address. */
export function connectorEndpointSite({ hostname, port }: URL): string {
  const host = hostname.replace(/\.$/, '')
  return port === '' || port === '80' || port === '443' ? host : `${host}:${port}`
}

/** The address of a website without anything behind it. */
export const CredentialSiteSchema = z
  .string()
  .min(1)
  .check(maxLength(300))
  .refine((text) => parseOrigin(text)?.origin === text, 'Website origin required')

export function parseOrigin(text: string): URL | undefined {
  const url = URL.parse(text)
  if (!url || !/^https?:$/.test(url.protocol) || !url.hostname || url.username || url.password) return undefined
  return url
}

/** The first sign-in of a Bot on a site, with the saved accounts to choose from. */
export const LoginApprovalRequestSchema = z.strictObject({
  site: CredentialSiteSchema,
  accounts: z
    .array(z.strictObject({ id: IdSchema, label: z.string().trim().min(1).check(maxLength(200)).refine(plainText) }))
    .min(1)
    .max(20),
})
export type LoginApprovalRequest = z.infer<typeof LoginApprovalRequestSchema>
