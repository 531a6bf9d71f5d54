/*
 * Runs a real server on a reserved descriptor in a temporary directory and talks to it over real
 * connections, within one process. The test's side of server.port plays the brain: it collects
 * what is forwarded and posts answers or events back. Clients come from the client helper,
 * attached unless told otherwise, while knock goes in below it with a raw socket to try logins
 * that the normal connection wouldn't send. Closed connections leave their reasons in drops, which
 * the tests compare with the exact codes.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as z from 'zod'

import { GuiHostMethods } from '#contract/host/gui.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { createPeer } from '#contract/rpc/peer.ts'
import type { BackgroundWire } from '#contract/wire/messages.ts'
import { Emitter } from '#platform/base/event.ts'

import { joinParts } from '../../brain/process/joinParts.ts'
import { type BackgroundConnection, connectBackground } from '../../startup/connection.ts'
import { framedSocket } from '../../startup/framedSocket.ts'
import { type DescriptorReservation, reserveDescriptor } from '../../startup/reservation.ts'
import { type BackgroundServer, type BackgroundServerOptions, createBackgroundServer } from './server.ts'

/**
 * Strict params make an empty object or an extra key invalid, which the protocol tests rely on.
 */
const methods = { 'notes.read': { params: z.strictObject({ id: z.string() }), result: z.unknown() } }
/**
 * The default params are valid, so a test spells them out only when they matter.
 */
const request = (id: number | string, params: unknown = { id: 'a' }) => ({ jsonrpc: '2.0', id, method: 'notes.read', params })

let dataDir: string
let owner: DescriptorReservation
let server: BackgroundServer
let control: ReturnType<typeof vi.fn<BackgroundServerOptions['control']>>
let disconnected: ReturnType<typeof vi.fn<BackgroundServerOptions['disconnected']>>
let drops: string[]

beforeEach(async () => {
  dataDir = mkdtempSync(join(tmpdir(), 'own-'))
  owner = await reserveDescriptor({ dataDir, version: 'v' })
  // Echoes the type of the control, so a test can see that its own control was answered.
  control = vi.fn<BackgroundServerOptions['control']>(async (_, { type }) => ({ type }))
  disconnected = vi.fn<BackgroundServerOptions['disconnected']>(async () => {})
  drops = []
  server = createBackgroundServer({
    descriptor: owner.descriptor,
    methods,
    control,
    disconnected,
    // An unexpected server failure fails the test at once instead of passing unnoticed.
    failed: (error) => expect.fail(String(error)),
    log: (reason) => drops.push(reason),
    requestTimedOut() {},
  })
  await server.listen()
})
afterEach(async () => {
  // The server closes before its directory is removed.
  await server.close()
  rmSync(dataDir, { recursive: true, force: true })
})

interface TestClient extends BackgroundConnection {
  received: BackgroundWire[]
  onMessage: Emitter<BackgroundWire>['event']
  closed: Promise<void>
}

async function client(attached = true): Promise<TestClient> {
  // Collects what the connection passes on; replies to controls are not among it, as they settle
  // the control's own promise.
  const received: BackgroundWire[] = []
  const messages = new Emitter<BackgroundWire>()
  const closed = Promise.withResolvers<void>()
  const connection = await connectBackground({
    dataDir,
    version: 'v',
    receive(message) {
      received.push(message)
      messages.fire(message)
    },
    closed: closed.resolve,
  })
  // Waits for the reply, so the server already counts the client as attached when the helper
  // returns.
  if (attached) await connection.control({ type: 'attach' })
  return { ...connection, received, onMessage: messages.event, closed: closed.promise }
}

test('answers reach the client that asked, under its own id; events reach every attached one', async () => {
  const [first, second, idle] = [await client(), await client(), await client(false)]
  const forwarded: { id: string }[] = []
  server.port.onMessage((message) => forwarded.push(message as { id: string }))
  first.send({ kind: 'business', message: request(7) })
  // Waiting here fixes the order: forwarded[0] is surely the first client's and forwarded[1] the
  // second's, although both chose id 7.
  await vi.waitFor(() => expect(forwarded).toHaveLength(1))
  second.send({ kind: 'business', message: request(7) })
  await vi.waitFor(() => expect(forwarded).toHaveLength(2))
  // Everything but the id passes unchanged.
  expect(forwarded[0]).toEqual({ ...request(7), id: forwarded[0]?.id })

  // Answered in reverse order, so a match by arrival would give each client the other's result.
  server.port.post({ jsonrpc: '2.0', id: forwarded[1]?.id, result: 'two' })
  server.port.post({ jsonrpc: '2.0', id: forwarded[0]?.id, result: 'one' })
  // The first answer has already settled this request, so this one must reach nobody.
  server.port.post({ jsonrpc: '2.0', id: forwarded[0]?.id, result: 'again' })
  const event = { jsonrpc: '2.0', method: 'notes.changed', params: {} }
  server.port.post(event)
  server.broadcast({ kind: 'open' })
  const answer = (result: string): BackgroundWire => ({ kind: 'business', message: { jsonrpc: '2.0', id: 7, result } })
  const rest: BackgroundWire[] = [{ kind: 'business', message: event }, { kind: 'open' }]
  // An unattached client gets the broadcast but not the brain's event.
  await vi.waitFor(() => expect(idle.received).toEqual([{ kind: 'open' }]))
  await vi.waitFor(() => expect(first.received).toEqual([answer('one'), ...rest]))
  expect(second.received).toEqual([answer('two'), ...rest])
})

test('a long request passes in pieces, lets short ones by, and reaches the brain whole or not at all', async () => {
  const sender = await client()
  const forwarded: unknown[] = []
  server.port.onMessage((message) => forwarded.push(message))
  const whole: unknown[] = []
  // Puts the pieces together as the brain's side does, so whole holds complete requests while
  // forwarded holds what actually passed.
  joinParts({ post() {}, onMessage: server.port.onMessage }).onMessage((message) => whole.push(message))
  // Ten UTF-16 units repeated 300,000 times make 3,000,000, about 3.6 MB in UTF-8; the emoji takes
  // two units and four bytes, so a careless cut could split it.
  const long = { id: 'Zeichen 😀'.repeat(300_000) }
  sender.send({ kind: 'business', message: request('long', long) })
  sender.send({ kind: 'business', message: request('short') })
  await vi.waitFor(() => expect(whole).toHaveLength(2), { timeout: 10_000 })
  // The short request was sent second but arrives first, between the pieces of the long one.
  expect(whole).toMatchObject([{ params: { id: 'a' } }, { method: 'notes.read', params: long }])
  // No single forwarded message reaches 1,048,576 characters, though the request is almost three
  // times as long.
  expect(Math.max(...forwarded.map((message) => JSON.stringify(message).length))).toBeLessThan(1024 * 1024)

  // Emptied in place, because the listener above keeps pushing to this same array.
  forwarded.length = 0
  sender.send({ kind: 'business', message: request('lost', long) })
  // At least one piece must have been forwarded before the close, or there would be nothing to
  // give up.
  await vi.waitFor(() => expect(forwarded).not.toHaveLength(0))
  sender.close()
  await vi.waitFor(() => expect(forwarded.at(-1)).toMatchObject({ end: 'given-up' }))
  // Still the two from before: the abandoned request was never delivered.
  expect(whole).toHaveLength(2)
})

test('a seventeenth waiting request is turned away, the others still get their answers', async () => {
  const busy = await client()
  const forwarded: string[] = []
  server.port.onMessage((message) => forwarded.push((message as { id: string }).id))
  // The first sixteen fill the limit for waiting requests, so the one with id 17 is refused.
  for (let id = 1; id <= 17; id++) busy.send({ kind: 'business', message: request(id) })
  const refusal = { jsonrpc: '2.0', id: 17, error: { code: RpcErrorCodes.busy, message: 'background_busy' } }
  // The refusal is the only message so far, as the brain hasn't answered the others yet.
  await vi.waitFor(() => expect(busy.received).toEqual([{ kind: 'business', message: refusal }]))
  // The refused request was never forwarded, so this posts sixteen answers; with the refusal the
  // client ends up with seventeen messages.
  for (const id of forwarded) server.port.post({ jsonrpc: '2.0', id, result: null })
  await vi.waitFor(() => expect(busy.received).toHaveLength(17))
})

// Each row gives a title, whether the client attaches first, the offending message and the
// expected reason. The method 'toString' is one that every plain object inherits, so a lookup that
// ignored own names would take it for known.
test.each<[string, boolean, BackgroundWire, string]>([
  ['business before attaching', false, { kind: 'business', message: request(1) }, 'business_unattached'],
  ['an unknown method', true, { kind: 'business', message: { ...request(1), method: 'toString' } }, 'invalid_request'],
  ['wrong params', true, { kind: 'business', message: request(1, {}) }, 'invalid_params'],
  ['a message for editors', true, { kind: 'acp', message: {} }, 'acp_frame_unexpected'],
  ['what only owners say', true, { kind: 'open' }, 'business_unattached'],
])('%s ends the connection', async (_, attached, message, reason) => {
  const { send, closed, descriptor } = await client(attached)
  send(message)
  await closed
  // Exactly one reason: what happens while the connection closes adds no second one.
  await vi.waitFor(() => expect(drops).toEqual([reason]))
  // Client and server share this process, so the client's pid equals the one in the descriptor.
  expect(disconnected).toHaveBeenCalledExactlyOnceWith(expect.any(String), descriptor.pid)
})

test('a client that an answer does not get through to is closed, and it alone', async () => {
  const [asking, other] = [await client(), await client()]
  // A BigInt can't be written as JSON, so sending this answer throws on the server's side and
  // closes the asking client.
  server.port.onMessage((message) => server.port.post({ ...(message as object), result: 1n }))
  asking.send({ kind: 'business', message: request(1) })
  await asking.closed
  await vi.waitFor(() => expect(drops).toEqual(['post_failed']))
  // The other connection still works after that.
  expect(await other.control({ type: 'state' })).toEqual({ type: 'state' })
})

test('controls are answered with a result or the code of the failure; most need an attached client', async () => {
  const connection = await client(false)
  expect(await connection.control({ type: 'state' })).toEqual({ type: 'state' })
  // 'blur' needs an attached client; the refusal is a plain Error, which travels as the internal
  // code.
  await expect(connection.control({ type: 'blur' })).rejects.toMatchObject({ code: RpcErrorCodes.internal })
  await connection.control({ type: 'attach' })
  control.mockRejectedValueOnce(new RpcError(RpcErrorCodes.closed, 'background_stopping'))
  // The code crosses the connection but the handler's message doesn't; the text comes from the
  // calling side.
  await expect(connection.control({ type: 'blur' })).rejects.toMatchObject({ code: RpcErrorCodes.closed, message: 'background_control_failed' })
  await connection.control({ type: 'detach' })
  // After a detach the same control is refused again.
  await expect(connection.control({ type: 'blur' })).rejects.toBeInstanceOf(RpcError)

  // Never settles, so the sixteen controls below stay open and use up the limit.
  control.mockReturnValue(new Promise(() => {}))
  const waiting = Array.from({ length: 16 }, () => connection.control({ type: 'state' }))
  // Turned away by the connecting side itself: had it reached the server, the flood would have
  // closed the connection.
  await expect(connection.control({ type: 'state' })).rejects.toThrow('background_busy')
  connection.close()
  // Closing rejects the open controls, so no caller waits forever.
  for (const call of waiting) await expect(call).rejects.toThrow('background_disconnected')
})

test('the owner calls the services of an attached interface', async () => {
  // With no attached client there is nobody to ask, and the call rejects instead of waiting for
  // one.
  await expect(server.gui('gui.openPath', { path: '/a' })).rejects.toThrow('gui_offline')
  const connection = await client()
  const messages = new Emitter<unknown>()
  connection.onMessage((message) => message.kind === 'gui' && messages.fire(message.message))
  const port = { post: (message: unknown) => connection.send({ kind: 'gui', message }), onMessage: messages.event }
  // The test plays the interface here: its peer reads the 'gui' messages and sends its answers
  // back the same way.
  createPeer(port, { methods: GuiHostMethods, events: {} }).handle('gui.openPath', () => null)
  expect(await server.gui('gui.openPath', { path: '/a' })).toBeNull()
})

test('only who knows the token of this very owner gets in, and at most eight at once', async () => {
  const { token, protocol, version, instance } = owner.descriptor
  const knock = async (changes: object): Promise<BackgroundWire[]> => {
    const socket = connect(owner.descriptor.endpoint)
    const answers: BackgroundWire[] = []
    const wire = framedSocket(socket, { receive: (message) => void answers.push(message) })
    // The defaults would be accepted; changes comes last, so each attempt spoils one field.
    wire.send({ kind: 'auth', protocol, pid: 1, version, instance, token, ...changes })
    // Waits for the server to hang up, so answers is complete when it is returned.
    await new Promise((resolve) => socket.once('close', resolve))
    return answers
  }
  // Has the length of a token but the wrong value, and gets no explanation.
  expect(await knock({ token: 'f'.repeat(64) })).toEqual([])
  // These two carry the right token and are told why before the connection closes.
  expect(await knock({ version: 'older' })).toEqual([{ kind: 'acp-error', code: 'version_mismatch' }])
  expect(await knock({ clientKind: 'acp' })).toEqual([{ kind: 'acp-error', code: 'attach_unsupported_platform' }])
  expect(drops).toEqual(['auth_failed', 'version_mismatch', 'acp_unsupported'])

  // Connections count towards the limit even when unattached, so eight idle ones leave no room for
  // a ninth.
  await Promise.all(Array.from({ length: 8 }, () => client(false)))
  await expect(client(false)).rejects.toThrow()
  // Refused logins were never clients, so their end isn't reported; the eight are still connected.
  expect(disconnected).not.toHaveBeenCalled()
})

test('a client of another build is not even connected', async () => {
  // The version differs from the one in the descriptor, and the error tells the caller to stop the
  // old owner first.
  await expect(connectBackground({ dataDir, version: 'w', receive() {}, closed() {} })).rejects.toThrow(
    'background_version_mismatch_stop_old_owner_first',
  )
})

test('live pictures go to attached windows only, and so do their acknowledgements come back', async () => {
  const botId = '6f1c2b1e-0a4d-4f0e-9a55-0d9f6f0c7a11'
  const end = { type: 'end', botId, reason: 'idle' } as const
  const idle = await client(false)
  // False says that no attached window took the picture, although an unattached client is
  // connected.
  expect(server.frames.send(end)).toBe(false)
  const window = await client()
  const drawn: unknown[] = []
  server.frames.onAck((acknowledgement) => drawn.push(acknowledgement))
  expect(server.frames.send(end)).toBe(true)
  idle.send({ kind: 'browser-frame-ack', botId, seq: 1 })
  // This reply comes after the acknowledgement on the same connection, so the server has dealt
  // with seq 1 before the window sends seq 2.
  await idle.control({ type: 'state' })
  window.send({ kind: 'browser-frame-ack', botId, seq: 2 })
  // Seq 1 came from an unattached client and was dropped, so only the window's is left.
  await vi.waitFor(() => expect(drawn).toEqual([{ kind: 'browser-frame-ack', botId, seq: 2 }]))
  expect(window.received).toEqual([{ kind: 'browser-frame', message: end }])
  expect(idle.received).toEqual([])
})
