/*
 * Turns a cloud account and its secret into a `ModelEndpoint`, so that what is special to a cloud
 * becomes addresses, headers and functions that the adapter applies. Building one sends no
 * request. A malformed Amazon secret throws at once, while a Google credentials file is first read
 * when `authorize` runs, so a bad one shows only with a request.
 */
import * as z from 'zod'

import type { ModelEndpoint } from './adapter.ts'
import { googleAccess } from './googleAccess.ts'

/** Accounts of a cloud whose models are reached with more than one address and one key. */
export const cloudProviders = [
  { id: 'amazon-bedrock', name: 'Amazon Bedrock', group: 'cloud' },
  { id: 'azure', name: 'Azure OpenAI', group: 'cloud' },
  { id: 'google-vertex', name: 'Google Vertex AI', group: 'cloud' },
  { id: 'cloudflare-workers-ai', name: 'Cloudflare Workers AI', group: 'cloud' },
  { id: 'cloudflare-ai-gateway', name: 'Cloudflare AI Gateway', group: 'gateway' },
] as const

/** What tells one account of a cloud from another. */
export type CloudAccount =
  | { readonly providerId: 'amazon-bedrock'; readonly region: string }
  | { readonly providerId: 'azure'; readonly endpoint: string; readonly apiVersion: string; readonly deployments: Readonly<Record<string, string>> }
  | { readonly providerId: 'google-vertex'; readonly project: string; readonly location: string }
  | { readonly providerId: 'cloudflare-workers-ai'; readonly accountId: string }
  | { readonly providerId: 'cloudflare-ai-gateway'; readonly accountId: string; readonly gatewayId: string }

/**
 * Keys that are not listed are dropped in parsing, so a `region` inside the secret cannot replace
 * the account's own when the result is spread after it.
 */
const awsKeysSchema = z.object({ accessKeyId: z.string(), secretAccessKey: z.string(), sessionToken: z.string().optional() })

/** `secret` is a key, for Google the content of a credentials file, and for Amazon the JSON text of the keys that sign. */
export function cloudEndpoint(account: CloudAccount, secret: string): ModelEndpoint {
  switch (account.providerId) {
    case 'amazon-bedrock': {
      const region = encodeURIComponent(account.region)
      return { api: 'bedrock-converse', baseUrl: `https://bedrock-runtime.${region}.amazonaws.com`, signing: { region, ...awsKeysSchema.parse(JSON.parse(secret)) } }
    }
    case 'azure': {
      const { deployments } = account
      // The leading slash replaces whatever path the account's endpoint has. The secret travels as
      // `api-key`, and `apiKey` stays unset so that the client is given no key to send as a bearer
      // token.
      return {
        api: 'openai-completions',
        baseUrl: new URL('/openai/deployments', account.endpoint).href,
        headers: { 'api-key': secret },
        query: { 'api-version': account.apiVersion },
        // A model without a listed deployment goes by its own id. The adapter appends the result
        // to the base, so it must be a single encoded segment.
        pathOf: (model) => encodeURIComponent(deployments[model] ?? model),
      }
    }
    case 'google-vertex': {
      const { project, location } = account
      // `europe-west1` gives `europe-west1-aiplatform.googleapis.com`, but `global` has no prefix
      // in the host, though it still appears in the path.
      const host = location === 'global' ? 'aiplatform.googleapis.com' : `${encodeURIComponent(location)}-aiplatform.googleapis.com`
      return {
        api: 'google-generative-ai',
        baseUrl: `https://${host}/v1/projects/${encodeURIComponent(project)}/locations/${encodeURIComponent(location)}/publishers/google`,
        authorize: googleAccess(secret),
      }
    }
    case 'cloudflare-workers-ai':
      return { api: 'openai-completions', baseUrl: `https://api.cloudflare.com/client/v4/accounts/${encodeURIComponent(account.accountId)}/ai/v1`, apiKey: secret }
    case 'cloudflare-ai-gateway': {
      // Each id is encoded before joining, so the only bare slash is the one between them.
      const path = [account.accountId, account.gatewayId].map(encodeURIComponent).join('/')
      return { api: 'openai-completions', baseUrl: `https://gateway.ai.cloudflare.com/v1/${path}/compat`, headers: { 'cf-aig-authorization': `Bearer ${secret}` } }
    }
  }
}
