import { createSign } from 'node:crypto'

import * as z from 'zod'

import { failureOfStatus, ModelFailure } from './failure.ts'
import { modelFetch } from './modelFetch.ts'

/** Whatever a credentials file says: what it holds goes to nobody else. */
const TOKEN_URL = 'https://oauth2.googleapis.com/token'
const SCOPE = 'https://www.googleapis.com/auth/cloud-platform'
/** A request must not begin with a token that ends on its way. */
const MARGIN_MS = 60_000

const credentialsSchema = z.discriminatedUnion('type', [
  z.object({ type: z.literal('service_account'), client_email: z.string(), private_key: z.string() }),
  z.object({ type: z.literal('authorized_user'), client_id: z.string(), client_secret: z.string(), refresh_token: z.string() }),
])
const tokenSchema = z.object({ access_token: z.string(), expires_in: z.number() })

/** Gives the headers that let requests in for a Google Cloud credentials file, with a new token whenever the last one runs out. */
export function googleAccess(file: string): () => Promise<Record<string, string>> {
  let last: { readonly token: string; readonly until: number } | undefined
  return async () => {
    if (!last || last.until < Date.now()) last = await requestToken(file)
    return { authorization: `Bearer ${last.token}` }
  }
}

async function requestToken(file: string): Promise<{ token: string; until: number }> {
  const response = await modelFetch(TOKEN_URL, { method: 'POST', body: new URLSearchParams(grantOf(file)), signal: AbortSignal.timeout(20_000) })
  // Google answers a key that is no longer good with 400.
  if (!response.ok) throw failureOfStatus(response.status < 500 ? 401 : response.status, await response.text())
  const { access_token: token, expires_in: seconds } = tokenSchema.parse(await response.json())
  return { token, until: Date.now() + seconds * 1000 - MARGIN_MS }
}

function grantOf(file: string): Record<string, string> {
  const credentials = credentialsSchema.safeParse(parseJson(file))
  if (!credentials.success) throw new ModelFailure('auth_failed', 'This is no credentials file')
  if (credentials.data.type === 'authorized_user') {
    const { type: _, ...rest } = credentials.data
    return { grant_type: 'refresh_token', ...rest }
  }
  const { client_email: issuer, private_key: key } = credentials.data
  const now = Math.floor(Date.now() / 1000)
  const claims = [{ alg: 'RS256', typ: 'JWT' }, { iss: issuer, scope: SCOPE, aud: TOKEN_URL, iat: now, exp: now + 3600 }]
  const content = claims.map((part) => Buffer.from(JSON.stringify(part)).toString('base64url')).join('.')
  const assertion = `${content}.${createSign('RSA-SHA256').update(content).sign(key, 'base64url')}`
  return { grant_type: 'urn:ietf:params:oauth:grant-type:jwt-bearer', assertion }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
