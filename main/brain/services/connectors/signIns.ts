import { randomUUID } from 'node:crypto'

import type { AuthProvider } from '@modelcontextprotocol/client'

import { createSerialQueue, type SerialQueue } from '#platform/base/serialQueue.ts'
import { SecretStore } from '#store/secrets/secretStore.ts'

import type { Brain } from '../../brain.ts'
import { Secrets } from '../providers/secrets.ts'
import { ConnectorAuthenticationError, createConnectorOAuthProvider, readSignIn, type SignInStore } from './oauthProvider.ts'
import { authorizeConnectorOAuth, SIGN_IN_MS } from './signIn.ts'

const SCOPE = 'connector-sign-in'
/** Pages may ask late how it ended. */
const KEPT_MS = 10 * 60_000

type Outcome = 'succeeded' | 'failed' | 'cancelled'

interface Authorization {
  readonly ended: Promise<Outcome>
  readonly abort: AbortController
}

/** How connections are signed in to: what is stored of it, its renewal, and the person's own sign-ins in their browser. */
export class SignIns {
  readonly #brain: Brain
  readonly #values: SecretStore
  readonly #renewals = new Map<string, SerialQueue>()
  readonly #authorizations = new Map<string, Authorization>()

  constructor(brain: Brain) {
    this.#brain = brain
    this.#values = new SecretStore(brain.store, new Secrets(brain))
    brain.onStop(async () => {
      const running = [...this.#authorizations.values()]
      for (const { abort } of running) abort.abort()
      await Promise.allSettled(running.map(({ ended }) => ended))
    })
  }

  has(connectorId: string): boolean {
    return this.#values.names(SCOPE).includes(connectorId)
  }

  forget(connectorId: string): void {
    this.#values.remove(SCOPE, connectorId)
  }

  /**
   * For the requests of a running connection. Tokens are renewed once for all calls that found them expired: servers take
   * each refresh token only once, so a second renewal would lose the sign-in.
   */
  auth(connectorId: string): AuthProvider {
    const store = this.#storeOf(connectorId)
    const renewal = this.#renewals.get(connectorId) ?? createSerialQueue()
    this.#renewals.set(connectorId, renewal)
    return {
      token: async () => (await readSignIn(store)).tokens?.access_token,
      onUnauthorized: ({ response, serverUrl, fetchFn }) => renewal(async () => {
        const { refusedToken } = await import('#platform/mcp/httpTransport.ts')
        const { tokens } = await readSignIn(store)
        // Another call has renewed them, or the person has signed in anew.
        if (tokens && tokens.access_token !== refusedToken(response)) return
        if (!tokens?.refresh_token) throw new ConnectorAuthenticationError()
        const { auth } = await import('@modelcontextprotocol/client')
        if ((await auth(await createConnectorOAuthProvider(store), { serverUrl, fetchFn })) !== 'AUTHORIZED') throw new ConnectorAuthenticationError()
      }),
    }
  }

  /** Opens the person's browser. `then` is done before anybody hears that it succeeded. */
  begin(connectorId: string, url: string, fresh: boolean, then: () => void): { authorizationId: string; expiresAt: string } {
    const abort = new AbortController()
    const openExternal = (address: string): Promise<void> => this.#brain.host.openExternal(address, abort.signal)
    const work = authorizeConnectorOAuth({ url, storage: this.#storeOf(connectorId), openExternal, fresh, signal: abort.signal }).then(then)
    return this.#add({ abort, ended: work.then(() => 'succeeded' as const, () => (abort.signal.aborted ? 'cancelled' : 'failed')) })
  }

  /** One that needed no browser. */
  done(): { authorizationId: string; expiresAt: string } {
    return this.#add({ abort: new AbortController(), ended: Promise.resolve('succeeded') })
  }

  async wait(authorizationId: string): Promise<Outcome> {
    return (await this.#authorizations.get(authorizationId)?.ended) ?? 'failed'
  }

  async cancel(authorizationId: string): Promise<void> {
    const authorization = this.#authorizations.get(authorizationId)
    authorization?.abort.abort()
    await authorization?.ended
  }

  #add(authorization: Authorization): { authorizationId: string; expiresAt: string } {
    const authorizationId = randomUUID()
    this.#authorizations.set(authorizationId, authorization)
    void authorization.ended.then(() => setTimeout(() => this.#authorizations.delete(authorizationId), KEPT_MS).unref())
    return { authorizationId, expiresAt: new Date(Date.now() + SIGN_IN_MS).toISOString() }
  }

  #storeOf(connectorId: string): SignInStore {
    return {
      load: () => this.#values.get(SCOPE, connectorId),
      save: async (text) => {
        await this.#values.set(SCOPE, connectorId, text)
      },
    }
  }
}
