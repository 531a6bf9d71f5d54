/*
 * Describes a cloud provider's account in two forms: the credentials as a person enters them, and
 * a config that leaves the secrets out. Both are unions told apart by providerId, and each
 * provider has a branch in either one, so a change to one usually needs its counterpart in the
 * other. The config flattens auth.kind into mode and keeps the profile name. Strict objects refuse
 * unknown keys: an apiKey left in an azure config fails instead of being dropped silently.
 */
import * as z from 'zod'

import { WebUrlSchema } from '../common/url.ts'
import { providerLabel as name, SafeSecretSchema } from './values.ts'

const SERVICE_ACCOUNT_LIMIT = 1024 * 1024

/**
 * Measures UTF-8 bytes, because a string's length counts UTF-16 units: 400,000 Chinese characters
 * have that length but take about 1,200,000 bytes, more than the limit of 1,048,576.
 */
const serviceAccountJson = SafeSecretSchema.refine(
  (text) => new TextEncoder().encode(text).length <= SERVICE_ACCOUNT_LIMIT,
  'Service account JSON too large',
)
/**
 * Shared by both unions, so deployment names are shown back and must not carry secrets.
 */
const deployments = z.record(name, name)

/** What a person enters to connect a cloud provider. */
export const CloudCredentialsSchema = z.discriminatedUnion('providerId', [
  z.strictObject({
    providerId: z.literal('amazon-bedrock'),
    region: name,
    auth: z.discriminatedUnion('kind', [
      z.strictObject({
        kind: z.literal('keys'),
        accessKeyId: SafeSecretSchema,
        secretAccessKey: SafeSecretSchema,
        sessionToken: SafeSecretSchema.optional(),
      }),
      z.strictObject({ kind: z.literal('profile'), profile: name }),
    ]),
  }),
  z.strictObject({
    providerId: z.literal('google-vertex'),
    project: name,
    location: name,
    auth: z.discriminatedUnion('kind', [
      z.strictObject({ kind: z.literal('serviceAccount'), serviceAccountJson }),
      z.strictObject({ kind: z.literal('adc') }),
    ]),
  }),
  z.strictObject({
    providerId: z.literal('azure'),
    endpoint: WebUrlSchema,
    apiVersion: name,
    deployments,
    apiKey: SafeSecretSchema,
  }),
  z.strictObject({ providerId: z.literal('cloudflare-workers-ai'), accountId: name, apiToken: SafeSecretSchema }),
  z.strictObject({
    providerId: z.literal('cloudflare-ai-gateway'),
    accountId: name,
    gatewayId: name,
    apiToken: SafeSecretSchema,
  }),
])
export type CloudCredentials = z.infer<typeof CloudCredentialsSchema>

/** The same connection without its secrets, as it is shown back. */
export const CloudConfigSchema = z.discriminatedUnion('providerId', [
  z
    .strictObject({
      providerId: z.literal('amazon-bedrock'),
      region: name,
      mode: z.enum(['keys', 'profile']),
      profile: name.optional(),
    })
    .refine(({ mode, profile }) => mode !== 'profile' || profile !== undefined, 'Profile name required'),
  z.strictObject({
    providerId: z.literal('google-vertex'),
    project: name,
    location: name,
    mode: z.enum(['serviceAccount', 'adc']),
  }),
  z.strictObject({ providerId: z.literal('azure'), endpoint: WebUrlSchema, apiVersion: name, deployments }),
  z.strictObject({ providerId: z.literal('cloudflare-workers-ai'), accountId: name }),
  z.strictObject({ providerId: z.literal('cloudflare-ai-gateway'), accountId: name, gatewayId: name }),
])
export type CloudConfig = z.infer<typeof CloudConfigSchema>
