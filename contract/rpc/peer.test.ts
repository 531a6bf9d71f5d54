/*
 * Tests peers in two settings. `connect` joins two of them over a real `MessageChannel` wrapped by
 * `framePort`, for whole conversations; `alone` gives one peer a bare port whose far side the test
 * plays by hand, for messages that a correct peer would not send. Both helpers put their peers
 * into `opened`, which is emptied after each test. Over the real channel the far side reacts
 * later, so those tests await an answer or poll with `vi.waitFor`, while tests with `alone` can
 * often look at `posted` at once.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import * as z from 'zod'

import { RpcError, RpcErrorCodes } from './errors.ts'
import { framePort, type MessageEnd } from './framePort.ts'
import { createPeer, type PeerOptions } from './peer.ts'
import type { PortStreamMessage } from './frames.ts'
import type { RpcPort } from './port.ts'
import type { ServingFailure } from './requests.ts'

const envelopes = z.array(z.object({ method: z.string(), params: z.object({ seq: z.int(), payload: z.unknown() }) }))

/**
 * The entries differ on purpose of the tests below: `sum.add` has a default, `sum.slow` brings its
 * own time-out, `sum.unserved` never gets a handler, and `events.resume` is answered by the peer
 * itself.
 */
const methods = {
  'sum.add': { params: z.strictObject({ a: z.number(), b: z.number().default(1) }), result: z.number() },
  'sum.none': { params: z.strictObject({}).optional(), result: z.null() },
  'sum.slow': { params: z.strictObject({}).optional(), result: z.string(), timeoutMs: 60_000 },
  'sum.unserved': { params: z.strictObject({}).optional(), result: z.null() },
  'events.resume': { params: z.strictObject({ afterSeq: z.int() }), result: envelopes },
}
const events = { 'sum.changed': z.strictObject({ total: z.number() }) }
type Options = Partial<PeerOptions<typeof methods, typeof events>>

const opened: (() => void)[] = []
afterEach(() => {
  // `splice(0)` empties the list while handing over its entries, so the next test starts with
  // none.
  for (const close of opened.splice(0)) close()
})

function endOf(port: InstanceType<typeof MessagePort>): MessageEnd {
  // Removal needs the same event name and function as registration, so the returned closure keeps
  // both.
  const listen = (event: string, listener: (event: Event) => void) => {
    port.addEventListener(event, listener)
    return () => port.removeEventListener(event, listener)
  }
  return {
    post: (message) => port.postMessage(message),
    onMessage: (listener) => listen('message', (event) => listener(event instanceof MessageEvent ? event.data : undefined)),
    onClose: (listener) => listen('close', listener),
    start: () => port.start(),
    close: () => port.close(),
  }
}

/** Two peers over a real channel; what the near one sends is recorded. */
function connect(near: Options = {}, far: Options = {}) {
  const { port1, port2 } = new MessageChannel()
  const sent: unknown[] = []
  const end = endOf(port1)
  // `framePort` sends its cancel and stream frames through the same `post`, so `sent` holds them
  // beside the JSON-RPC messages.
  const post = (message: unknown) => {
    sent.push(message)
    end.post(message)
  }
  const client = createPeer(framePort({ ...end, post }), { methods, events, ...near })
  const server = createPeer(framePort(endOf(port2)), { methods, events, ...far })
  opened.push(() => client.dispose(), () => server.dispose())
  return { client, server, sent }
}

/** One peer against a far side that the test plays by hand. */
function alone(options: Options = {}, port: Partial<RpcPort> = {}) {
  const posted: object[] = []
  // `createPeer` subscribes while it builds the peer, so by the time `alone` returns this is the
  // peer's own receiver, and a test can hand it messages synchronously.
  let receive: (message: unknown) => void = () => {}
  const onMessage: RpcPort['onMessage'] = (listener) => {
    receive = listener
    return () => {}
  }
  // The overrides come last, so a test can add callbacks or replace the two given here. Without
  // overrides the port has no cancellation, stream or close callbacks at all.
  const peer = createPeer({ post: (message) => void posted.push(message), onMessage, ...port }, { methods, events, ...options })
  opened.push(() => peer.dispose())
  return { peer, posted, receive: (message: unknown) => receive(message) }
}

/**
 * `objectContaining` ignores further properties, so an unexpected `data` would slip through; the
 * tests that care about it check it separately.
 */
const refusal = (code: number, message: string) => expect.objectContaining({ name: 'RpcError', code, message })

describe('calls', () => {
  it('reach the handler with what the schema made of the parameters', async () => {
    const { client, server } = connect()
    server.handle('sum.add', ({ a, b }) => a + b)
    server.handle('sum.none', async () => null)
    // The caller leaves out `b`, and the schema's default of 1 makes the sum 3.
    expect(await client.call('sum.add', { a: 2 })).toBe(3)
    expect(await client.call('sum.none')).toBeNull()
  })

  it('run both ways and at the same time', async () => {
    const { client, server } = connect()
    client.handle('sum.add', ({ a, b }) => a * b)
    // The handler calls back over the same channel before it answers, so neither side may wait for
    // one request to finish before it takes the next message. The client multiplies by 10, and
    // each of the three answers has to find its own call.
    server.handle('sum.add', async ({ a }) => await server.call('sum.add', { a, b: 10 }))
    const answers = await Promise.all([1, 2, 3].map((a) => client.call('sum.add', { a })))
    expect(answers).toEqual([10, 20, 30])
  })

  it('carry a handler’s own error over, and hide any other', async () => {
    const failures: ServingFailure[] = []
    const { client, server } = connect({}, { onError: (failure) => void failures.push(failure) })
    server.handle('sum.none', () => {
      // The code and message of an `RpcError` reach the caller. Its data does not, because neither
      // end was given an `errorDataSchema`.
      throw new RpcError(RpcErrorCodes.busy, 'append_full', { secret: 1 })
    })
    server.handle('sum.slow', async () => {
      throw new Error('/home/me')
    })
    // NaN has the type `number` and compiles, but `z.number()` refuses it, so this handler fails
    // at the check of its result.
    server.handle('sum.add', () => Number.NaN)
    await expect(client.call('sum.none')).rejects.toEqual(refusal(RpcErrorCodes.busy, 'append_full'))
    await expect(client.call('sum.none')).rejects.not.toHaveProperty('data')
    await expect(client.call('sum.slow')).rejects.toEqual(refusal(RpcErrorCodes.internal, 'Internal error'))
    await expect(client.call('sum.unserved')).rejects.toEqual(refusal(RpcErrorCodes.methodNotFound, 'Method not found'))
    // Clears whatever the earlier calls reported, so that the next check sees the failure of
    // `sum.add` alone.
    failures.length = 0
    await expect(client.call('sum.add', { a: 1 })).rejects.toEqual(refusal(RpcErrorCodes.internal, 'Result validation failed'))
    expect(failures).toEqual([{ method: 'sum.add', stage: 'result', issues: [{ path: '', code: 'invalid_type' }] }])
  })

  it('carry error data that passes the schema of both ends', async () => {
    const errorDataSchema = z.strictObject({ left: z.number() })
    const { client, server } = connect({ errorDataSchema }, { errorDataSchema })
    // With `a` = 1 the data is `{ left: 1 }` and passes the strict schema. With `a` = 0 it is `{
    // other: 0 }`, which fails; the call still rejects, only without data.
    server.handle('sum.add', ({ a }) => {
      throw new RpcError(RpcErrorCodes.busy, 'full', a > 0 ? { left: a } : { other: a })
    })
    await expect(client.call('sum.add', { a: 1 })).rejects.toHaveProperty('data', { left: 1 })
    await expect(client.call('sum.add', { a: 0 })).rejects.not.toHaveProperty('data')
  })

  it('fail before anything is sent when they cannot succeed', async () => {
    const { client, sent } = connect()
    const reason = new Error('no longer wanted')
    // Every object inherits `toString`, so a lookup that did not ask for own properties would take
    // this name for a known method.
    const unknown: string = 'toString'
    await expect(client.call('sum.add', { a: 1 }, { timeoutMs: 0 })).rejects.toThrow(RangeError)
    await expect(client.call('sum.add', { a: 1 }, { signal: AbortSignal.abort(reason) })).rejects.toBe(reason)
    await expect(client.call('sum.add', JSON.parse('{"a":"1"}'))).rejects.toEqual(
      refusal(RpcErrorCodes.invalidParams, 'Schema validation failed'),
    )
    // @ts-expect-error A name outside the table does not compile; a caller in JavaScript may still use one.
    await expect(client.call(unknown)).rejects.toEqual(refusal(RpcErrorCodes.methodNotFound, 'Method not found'))
    // Shows that all four refusals came from the calling side, before the port was used.
    expect(sent).toEqual([])
  })

  it('stop the far side’s work when their signal or their deadline ends them', async () => {
    const { client, server, sent } = connect()
    const stopped: unknown[] = []
    // The handler goes on only once its signal aborts, so an entry in `stopped` proves that the
    // cancellation arrived. Its result then comes after the caller has given up.
    server.handle('sum.slow', async (_params, { signal }) => {
      await new Promise((resolve) => signal.addEventListener('abort', resolve))
      stopped.push(signal.reason)
      return 'late'
    })
    const controller = new AbortController()
    const aborted = client.call('sum.slow', undefined, { signal: controller.signal })
    const reason = new Error('changed my mind')
    controller.abort(reason)
    await expect(aborted).rejects.toBe(reason)
    await expect(client.call('sum.slow', undefined, { timeoutMs: 20 })).rejects.toEqual(refusal(RpcErrorCodes.timeout, 'RPC timed out'))
    // A cancel frame carries nothing but an id, so the handler sees the same reason for an abort
    // and for a time-out. The caller's own reason stays on its side.
    await vi.waitFor(() => expect(stopped).toEqual([refusal(RpcErrorCodes.closed, 'RPC cancelled'), refusal(RpcErrorCodes.closed, 'RPC cancelled')]))
    // One cancel frame for the aborted call and one for the timed-out call.
    expect(sent.filter((message) => Object.hasOwn(Object(message), '$veskbot'))).toHaveLength(2)
  })

  it('end with the peer, on both sides', async () => {
    const { client, server } = connect()
    let signal: AbortSignal | undefined
    const begun = new Promise<void>((resolve) => {
      server.handle('sum.slow', (_params, context) => {
        signal = context.signal
        resolve()
        return new Promise<string>(() => {})
      })
    })
    const pending = client.call('sum.slow')
    // Without this wait the client could be gone before its request reached the handler, and there
    // would be no signal to look at.
    await begun
    client.dispose()
    await expect(pending).rejects.toEqual(refusal(RpcErrorCodes.closed, 'Peer disposed'))
    // The server is not disposed by the test; it learns of the end from the closing channel, which
    // takes a moment. After that its own calls fail too.
    await vi.waitFor(() => expect(signal?.aborted).toBe(true))
    await expect(server.call('sum.none')).rejects.toEqual(refusal(RpcErrorCodes.closed, 'Peer disposed'))
    expect(() => client.emit('sum.changed', { total: 1 })).toThrow('Peer disposed')
    // Unlike `emit`, `on` does not throw after the end but returns a function that does nothing.
    expect(client.on('sum.changed', () => {})).toBeTypeOf('function')
  })

  it('fail with what the port throws, and send no cancellation then', async () => {
    const cancelRequest = vi.fn<(id: string) => void>()
    const postRequest = vi.fn<(message: object, expiresAt: number) => void>(() => {
      throw new RpcError(RpcErrorCodes.busy, 'GUI request queue full')
    })
    const { peer, posted } = alone({}, { postRequest, cancelRequest })
    const before = Date.now()
    await expect(peer.call('sum.slow')).rejects.toEqual(refusal(RpcErrorCodes.busy, 'GUI request queue full'))
    // The second argument is a point in time, not a duration. It lies at least 60 seconds ahead
    // because the time-out of `sum.slow` takes precedence over the peer's default of 30 seconds.
    expect(postRequest.mock.calls[0]?.[1]).toBeGreaterThanOrEqual(before + 60_000)
    // `posted` stays empty because the request went to `postRequest` instead of `post`. No
    // cancellation follows, as the far side never got the request.
    expect([posted, cancelRequest.mock.calls]).toEqual([[], []])
  })
})

describe('partial results', () => {
  it('arrive in order before the answer', async () => {
    const { client, server } = connect()
    server.handle('sum.slow', async (_params, { stream }) => {
      stream?.(1)
      await Promise.resolve()
      stream?.(2)
      return 'done'
    })
    const chunks: number[] = []
    const result = await client.call('sum.slow', undefined, {
      streamSchema: z.number(),
      onStream: (chunk) => void chunks.push(chunk),
    })
    expect([chunks, result]).toEqual([[1, 2], 'done'])
    // The handler streams numbers, so the first chunk already breaks the string schema and fails
    // the call, although the final answer would have been valid.
    const refused = client.call('sum.slow', undefined, { streamSchema: z.string(), onStream: () => {} })
    await expect(refused).rejects.toEqual(refusal(RpcErrorCodes.internal, 'Result validation failed'))
  })

  it('break a call when one is missing, or when the answer comes before their end', async () => {
    let takeStream: (frame: PortStreamMessage) => void = () => {}
    const cancelled: string[] = []
    const { peer, posted, receive } = alone(
      {},
      {
        cancelRequest: (id) => void cancelled.push(id),
        onRequestStream: (listener) => {
          takeStream = listener
          return () => {}
        },
      },
    )
    const call = () => {
      const result = peer.call('sum.slow', undefined, { onStream: () => {} })
      // The peer picks the id itself, so the test reads it from the request posted last.
      return { result, id: z.object({ id: z.string() }).parse(posted.at(-1)).id }
    }
    const gap = call()
    // Counting starts at 0, so a first frame with sequence 1 means that one is missing.
    takeStream({ $veskbot: 'rpc.stream', id: gap.id, sequence: 1, done: false })
    await expect(gap.result).rejects.toEqual(refusal(RpcErrorCodes.invalidRequest, 'Invalid RPC stream sequence'))
    const early = call()
    // The caller asked for partial results, so an answer without an earlier `done` frame counts as
    // a broken stream.
    receive({ jsonrpc: '2.0', id: early.id, result: 'x' })
    await expect(early.result).rejects.toEqual(refusal(RpcErrorCodes.invalidRequest, 'RPC stream ended without done'))
    // Only the call with the gap is cancelled; the other was already answered, so the far side has
    // nothing left to stop.
    expect(cancelled).toEqual([gap.id])
  })
})

describe('events', () => {
  it('reach every listener, numbered, and can be caught up on', async () => {
    const { client, server } = connect()
    const totals: unknown[] = []
    // This listener is registered first and throws each time, so the totals below also show that
    // the second one is reached all the same.
    client.on('sum.changed', () => {
      throw new Error('a listener’s fault')
    })
    const stop = client.on('sum.changed', ({ total }, { seq }) => void totals.push([seq, total]))
    server.emit('sum.changed', { total: 5 })
    server.emit('sum.changed', { total: 6 })
    // The channel keeps its order, so once this answer is here both events have been delivered and
    // `totals` can be checked without polling.
    const missed = await client.call('events.resume', { afterSeq: 1 })
    expect(totals).toEqual([[1, 5], [2, 6]])
    expect(missed.map(({ params }) => params)).toEqual([{ seq: 2, payload: { total: 6 } }])
    // The latest event is number 2, so nothing can be resumed after 3. Once a third event has been
    // emitted, the same request further down succeeds.
    await expect(client.call('events.resume', { afterSeq: 3 })).rejects.toEqual(
      refusal(RpcErrorCodes.resumeUnavailable, 'Event history unavailable; reload state'),
    )
    stop()
    server.emit('sum.changed', { total: 7 })
    await client.call('events.resume', { afterSeq: 3 })
    expect(totals).toHaveLength(2)
    expect(() => server.handle('events.resume', () => [])).toThrow('events.resume is managed by the peer')
  })

  it('are dropped in silence when their number or payload is wrong', () => {
    const { peer, posted, receive } = alone()
    const heard = vi.fn<() => void>()
    peer.on('sum.changed', heard)
    const event = (params: unknown) => receive({ jsonrpc: '2.0', method: 'sum.changed', params })
    event({ seq: 0, payload: { total: 1 } })
    event({ seq: 1, payload: { total: '1' } })
    // With no payload at all, the event's own schema refuses the missing object at the latest.
    event({ seq: 1 })
    // Events are notifications, so a bad one must not be answered with an error either.
    expect([heard.mock.calls, posted]).toEqual([[], []])
    // Number 1 is still taken after the refused attempts, since the peer keeps no record of the
    // numbers it receives.
    event({ seq: 1, payload: { total: 1 } })
    expect(heard).toHaveBeenCalledOnce()
  })
})

describe('a far side that breaks the rules', () => {
  // The code is written out, so a changed `RpcErrorCodes.invalidRequest` makes these cases fail.
  const invalid = (id: unknown) => ({ jsonrpc: '2.0', id, error: { code: -32_600, message: 'Invalid request' } })

  // A refusal repeats the id where it can be read, such as 7 or 'x', and otherwise carries null,
  // as for 1.5 or a batch. Notifications and unclaimed results get no answer.
  it.each([
    ['a text', 'hello', [invalid(null)]],
    ['a batch', [{ jsonrpc: '2.0', method: 'sum.none' }], [invalid(null)]],
    ['a request with an unknown member', { jsonrpc: '2.0', id: 7, method: 'sum.none', extra: 1 }, [invalid(7)]],
    ['a request with an invalid id', { jsonrpc: '2.0', id: 1.5, method: 'sum.none' }, [invalid(null)]],
    ['an answer without a content', { jsonrpc: '2.0', id: 'x' }, [invalid('x')]],
    ['an answer that nobody waits for', { jsonrpc: '2.0', id: 'x', result: 1 }, []],
    ['a notification for an unknown method', { jsonrpc: '2.0', method: 'constructor' }, []],
    [
      'a request for an inherited name',
      { jsonrpc: '2.0', id: 1, method: 'constructor' },
      [{ jsonrpc: '2.0', id: 1, error: { code: -32_601, message: 'Method not found' } }],
    ],
  ])('gets its answer to %s', (_name, message, answers) => {
    const { posted, receive } = alone()
    receive(message)
    expect(posted).toEqual(answers)
  })

  it('cannot run one request twice at a time', async () => {
    const { peer, posted, receive } = alone()
    // Each run of the handler waits for the next of these promises, so the test decides when a run
    // ends.
    const results = [Promise.withResolvers<string>(), Promise.withResolvers<string>()]
    let calls = 0
    peer.handle('sum.slow', async () => (await results[calls++]?.promise) ?? '')
    const request = { jsonrpc: '2.0', id: 'same', method: 'sum.slow' }
    receive(request)
    receive(request)
    // The second request is refused while the first still runs, and the refusal bears the id that
    // both share.
    expect(posted).toEqual([{ jsonrpc: '2.0', id: 'same', error: { code: RpcErrorCodes.busy, message: 'Request already active' } }])
    results[0]?.resolve('first')
    await vi.waitFor(() => expect(posted[1]).toEqual({ jsonrpc: '2.0', id: 'same', result: 'first' }))
    // An id is taken only while its request is running, so after the first answer it starts a new
    // run.
    receive(request)
    results[1]?.resolve('second')
    await vi.waitFor(() => expect(posted[2]).toEqual({ jsonrpc: '2.0', id: 'same', result: 'second' }))
  })

  it('loses the port when it breaks the frames beside the messages', async () => {
    const { port1, port2 } = new MessageChannel()
    const peer = createPeer(framePort(endOf(port1)), { methods, events })
    const pending = peer.call('sum.none')
    // The empty id fails the schema of the reserved frames. `framePort` then closes the channel
    // and tells its close listeners, which makes the peer reject its pending call.
    port2.postMessage({ $veskbot: 'rpc.cancel', id: '' })
    await expect(pending).rejects.toEqual(refusal(RpcErrorCodes.closed, 'Peer disposed'))
    port2.close()
  })
})
