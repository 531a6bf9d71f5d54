import type { OAuthClientProvider, OAuthDiscoveryState } from '@modelcontextprotocol/client'
import * as z from 'zod'

/** Keeps one text: all that is known of a connection's sign-in. */
export interface SignInStore {
  load(): Promise<string | undefined>
  save(text: string): Promise<void>
}

/** The person has to sign in, or to do so again. */
export class ConnectorAuthenticationError extends Error {
  override readonly name = 'ConnectorAuthenticationError'

  constructor(options?: ErrorOptions) {
    super('The connection needs the person to sign in.', options)
  }
}

/** An authorization in the person's browser. */
export interface Interactive {
  readonly redirectUrl: string
  readonly state: string
  readonly open: (url: string) => Promise<void>
  /** Ask for consent again, whatever is stored. */
  readonly fresh: boolean
}

const clientSchema = z.object({ client_id: z.string().min(1), client_secret: z.string().optional() }).catchall(z.json())
const tokensSchema = z
  .object({ access_token: z.string().min(1), token_type: z.string().min(1), refresh_token: z.string().optional(), expires_in: z.number().optional() })
  .catchall(z.json())
const stateSchema = z.strictObject({
  client: clientSchema.optional(),
  tokens: tokensSchema.optional(),
  verifier: z.string().optional(),
  /** What the client and the tokens belong to. */
  redirectUrl: z.url().optional(),
})
export type SignInState = z.infer<typeof stateSchema>

const DEFAULT_REDIRECT = 'http://127.0.0.1/oauth/callback'

export async function readSignIn(store: SignInStore): Promise<SignInState> {
  const text = await store.load()
  if (text === undefined) return {}
  try {
    return stateSchema.parse(JSON.parse(text))
  } catch (error) {
    throw new ConnectorAuthenticationError({ cause: error })
  }
}

/**
 * What the sign-in's routine reads and writes of a connection. Without `interactive` it may renew tokens, but opens no page.
 * An interactive sign-in changes the store only when it ends with new tokens.
 */
export async function createConnectorOAuthProvider(store: SignInStore, interactive?: Interactive): Promise<OAuthClientProvider> {
  // A stored sign-in that can't be read must not keep the person from a new one.
  let state: SignInState = await readSignIn(store).catch((error: unknown) => {
    if (interactive) return {}
    throw error
  })
  // The callback's port is another each time, and a client is registered for just one.
  if (interactive && (interactive.fresh || state.redirectUrl !== interactive.redirectUrl)) state = { redirectUrl: state.redirectUrl }
  // Between the two halves of a sign-in, the server must not name another place for the code.
  let discovery: OAuthDiscoveryState | undefined
  const write = async (): Promise<void> => store.save(JSON.stringify(state))
  const change = async (changed: Partial<Record<keyof SignInState, unknown>>): Promise<void> => {
    state = stateSchema.parse(JSON.parse(JSON.stringify({ ...state, ...changed })))
    if (!interactive) await write()
  }
  const redirectUrl = (): string | undefined => interactive?.redirectUrl ?? state.redirectUrl
  return {
    get redirectUrl() {
      return redirectUrl()
    },
    get clientMetadata() {
      return {
        client_name: 'Vesk Bot', redirect_uris: [redirectUrl() ?? DEFAULT_REDIRECT], grant_types: ['authorization_code', 'refresh_token'],
        response_types: ['code'], token_endpoint_auth_method: 'none',
      }
    },
    state: () => interactive?.state ?? '',
    clientInformation: () => state.client,
    saveClientInformation: (client) => change({ client }),
    tokens: () => state.tokens,
    async saveTokens(tokens) {
      state = stateSchema.parse(JSON.parse(JSON.stringify({ ...state, tokens, redirectUrl: redirectUrl(), verifier: undefined })))
      await write()
    },
    saveCodeVerifier: (verifier) => change({ verifier, redirectUrl: redirectUrl() }),
    codeVerifier() {
      if (state.verifier === undefined) throw new ConnectorAuthenticationError()
      return state.verifier
    },
    discoveryState: () => discovery,
    saveDiscoveryState: (found) => void (discovery = found),
    async redirectToAuthorization(url) {
      if (!interactive || url.protocol !== 'https:') throw new ConnectorAuthenticationError()
      await interactive.open(url.href)
    },
    async invalidateCredentials(scope) {
      if (scope === 'all' || scope === 'discovery') discovery = undefined
      if (scope === 'all') state = {}
      await change(scope === 'all' || scope === 'discovery' ? {} : { [scope]: undefined })
    },
  }
}
