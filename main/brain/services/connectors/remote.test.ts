/*
 * Starts a whole brain over a temporary data folder and drives it through its client against HTTP
 * servers of the test's own, so that import, sign-in and calls are tested together. `connect`
 * imports a server and waits until its first start has ended, and `ping` then calls a tool through
 * the running connection. `brain`, `running` and `folder` are shared by the tests but made anew
 * before each one. A promise for an event is made before the call that causes it, so that the
 * event can't slip by in between.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'

import type { Connector } from '#contract/connectors/connector.ts'

import { type Brain, defineService } from '../../brain.ts'
import { createDataFolder, startTestBrain, type TestBrain } from '../../testBrain.ts'
import { startRemoteServer } from './fixtures/remoteServer.ts'
import { services as connectorsOf } from './index.ts'

let folder: Awaited<ReturnType<typeof createDataFolder>>
let running: TestBrain
let brain: Brain
beforeEach(async () => {
  folder = await createDataFolder()
  // The extra service does nothing but hand out the `Brain` that it is given, through which the
  // tests reach the store and the connectors' service directly.
  running = await startTestBrain(folder.path, { services: { ztest: defineService((given) => ((brain = given), {}), { isFirst: true }) } })
})
// The brain stops first, as it works on the folder that is removed after it.
afterEach(async () => {
  await running.stop()
  await folder[Symbol.asyncDispose]()
})

/**
 * A failed start counts as an end, too: a server that wants a sign-in comes back as a connector
 * with `needs_auth`, and the test doesn't hang. The connector is read again after the end, since
 * the import answers with it before the start is known to be over.
 */
async function connect(server: object): Promise<Connector> {
  const { client } = running
  const { previewId, digest } = await client.call('plugins.previewImport', { source: { kind: 'json', text: JSON.stringify({ mcpServers: { far: server } }) } })
  const ended = running.next('connectors.operationChanged', ({ state }) => state === 'done' || state === 'error')
  const { connectors: [connector] } = await client.call('plugins.import', { previewId, expectedDigest: digest, enable: true })
  await ended
  return (await client.call('connectors.get', { id: connector?.id ?? '' })).connector
}

/**
 * The use of the connection and the call within it each have a limit of ten seconds, so a silent
 * server fails the test with an abort.
 */
const ping = (id: string) => connectorsOf(brain).use(id, AbortSignal.timeout(10_000), (client) => client.call('ping', {}, AbortSignal.timeout(10_000)))

test('a server on the net is reached with its key, which nobody else gets', async () => {
  await using server = await startRemoteServer()
  const connector = await connect({ url: server.url, headers: { Authorization: 'Bearer open-sesame-42' } })
  expect(connector).toMatchObject({ kind: 'mcp_remote', status: 'ready' })
  expect(await ping(connector.id)).toMatchObject({ content: [{ text: 'open {}' }] })
  expect(server.headers).toMatchObject({ authorization: 'Bearer open-sesame-42' })
  const { client } = running
  const [token] = (await client.call('connections.tokens')).items
  // The header `Authorization` from the import is listed as a token under its name in capitals,
  // and `hasValue` tells that a key is stored for it.
  expect(token).toMatchObject({ connectorName: 'far', name: 'AUTHORIZATION', hasValue: true })
  const ended = running.next('connectors.operationChanged', ({ state }) => state === 'done')
  // Only the bare key is given, yet the server must see `Bearer another-key-43`: the word before
  // the key is kept from the imported header. The new key starts an operation, whose end has to
  // come before the headers are looked at.
  await client.call('connectors.authorize', { id: connector.id, expectedRevision: token?.connectorRevision ?? 0, token: 'another-key-43', tokenName: 'AUTHORIZATION' })
  await ended
  expect(server.headers).toMatchObject({ authorization: 'Bearer another-key-43' })
})

test('a connection whose removal has begun is offered to no Bot', async () => {
  await using server = await startRemoteServer()
  const { id, pluginInstallationId } = await connect({ url: server.url })
  const botId = brain.store.bots.getMain()?.id ?? ''
  const offered = async () => (await running.client.call('connections.commands', { botId })).items.map((each) => each.id)
  expect(await offered()).toEqual([id])
  // Written straight into the store, so that the removal stays at its beginning and the connector
  // can still be asked about.
  brain.store.installations.change(pluginInstallationId, { status: 'removing' })
  expect(await offered()).toEqual([])
  expect(await running.client.call('connections.availability', { target: { kind: 'bot', id: botId }, connection: id })).toMatchObject({ reason: 'not_connected' })
})

test('a server that speaks only the older way is reached, too', async () => {
  await using server = await startRemoteServer('legacy')
  const connector = await connect({ url: server.url })
  expect(connector).toMatchObject({ status: 'ready' })
  // The answer begins with the server's own mode, `legacy` here and `open` in the first test,
  // which shows who answered.
  expect(await ping(connector.id)).toMatchObject({ content: [{ text: 'legacy {}' }] })
})

test('the person signs in once, and calls that find the sign-in expired renew it together', async () => {
  await using server = await startRemoteServer('signIn')
  const connector = await connect({ url: server.url })
  expect(connector).toMatchObject({ status: 'needs_auth', statusDetailCode: 'auth_required' })
  const { client } = running
  // A connector that needs a sign-in right after its import leaves the inbox empty; the entry
  // further down comes from `needsSignIn`.
  expect(await client.call('inbox.list', {})).toEqual([])
  // Acts as the browser and comes back twice. `query` is spread after `state`, so the first visit
  // carries the wrong state `x` and must be refused without ending the sign-in. The second has the
  // right state and completes it.
  running.browser.visit = (page) => {
    const { searchParams } = new URL(page)
    const back = new URL(searchParams.get('redirect_uri') ?? '')
    const come = async (query: object) => (await fetch(`${back.href}?${new URLSearchParams({ state: searchParams.get('state') ?? '', ...query }).toString()}`)).text()
    void come({ state: 'x', code: 'good' }).then((said) => {
      expect(said).toContain('could not be verified')
      return come({ code: 'good' })
    })
  }
  const started = running.next('connectors.operationChanged', ({ state }) => state === 'done')
  const { authorizationId } = await client.call('connectors.authorize', { id: connector.id, expectedRevision: connector.revision })
  expect(await client.call('connectors.waitAuthorization', { authorizationId })).toEqual({ status: 'succeeded' })
  // The sign-in has succeeded before the connector is started with it, so `ready` can be expected
  // only after this operation.
  await started
  expect(await client.call('connectors.get', { id: connector.id })).toMatchObject({ connector: { status: 'ready' }, auth: 'oauth', hasSavedOAuth: true })

  server.expire()
  // Signing in has asked for tokens, too, so only the difference counts. Of three calls that are
  // refused together, the first renews the tokens; the other two wait in the same queue, find a
  // token other than the refused one and ask for nothing, which makes the difference 1.
  const before = server.asked.filter((each) => each === 'POST /token').length
  const answers = await Promise.all([1, 2, 3].map(() => ping(connector.id)))
  expect(answers).toHaveLength(3)
  expect(server.asked.filter((each) => each === 'POST /token').length - before).toBe(1)

  const told = running.next('inbox.changed')
  connectorsOf(brain).needsSignIn(connector.id)
  await told
  expect(await client.call('inbox.list', {})).toMatchObject([{ kind: 'connector_auth', connectorId: connector.id, name: 'far', reason: 'auth_required' }])
  expect(await client.call('inbox.counts')).toMatchObject({ connector_auth: 1 })
  connectorsOf(brain).signedIn(connector.id)
  expect(await client.call('inbox.list', {})).toEqual([])
})

test('a sign-in that is stopped or declined changes nothing', async () => {
  await using server = await startRemoteServer('signIn')
  const { id, revision } = await connect({ url: server.url })
  const { client } = running
  const begin = () => client.call('connectors.authorize', { id, expectedRevision: revision })
  // The visit only resolves and never comes back, so the sign-in is still waiting for its callback
  // when it is cancelled.
  const opened = new Promise<void>((resolve) => (running.browser.visit = () => resolve()))
  const { authorizationId } = await begin()
  await opened
  await client.call('connectors.cancelAuthorization', { authorizationId })
  expect(await client.call('connectors.waitAuthorization', { authorizationId })).toEqual({ status: 'cancelled' })
  running.browser.visit = (page) => {
    const { searchParams } = new URL(page)
    // The state is right but an error comes in place of a code. That ends as `failed`, since
    // `cancelled` is kept for sign-ins whose own signal was aborted.
    void fetch(`${searchParams.get('redirect_uri')}?state=${searchParams.get('state')}&error=access_denied`)
  }
  expect(await client.call('connectors.waitAuthorization', { authorizationId: (await begin()).authorizationId })).toEqual({ status: 'failed' })
  expect(await client.call('connectors.get', { id })).toMatchObject({ connector: { status: 'needs_auth' }, hasSavedOAuth: false })
})
