/*
 * Connects to the background owner of a data folder and gives tests the brain's calls and events
 * as well as the owner's own controls. `attachClient` retries through `connectWhenUp`, waits until
 * the owner is ready, attaches, and then lays an RPC peer over the connection. Messages of the
 * kind 'business' flow to that peer through an emitter, and status messages only settle the wait.
 */
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { type Peer, createPeer } from '#contract/rpc/peer.ts'
import { BackgroundStatusSchema } from '#contract/wire/status.ts'
import { IndependentBackgroundStateSchema } from '#contract/wire/ownerState.ts'
import { Emitter } from '#platform/base/event.ts'
import { errorCode } from '#platform/base/systemError.ts'
import { sleep } from '#platform/base/wait.ts'
import { type BackgroundConnection, connectBackground } from '#main/startup/connection.ts'
import { readDescriptor } from '#main/startup/descriptor.ts'

/** What a window is to the owner, without a window. */
export interface Client extends Disposable {
  /** Calls the brain, and subscribes to its events. */
  readonly brain: Pick<Peer<Methods, Events>, 'call' | 'on'>
  /** Asks the owner itself. */
  readonly control: BackgroundConnection['control']
  readonly descriptor: BackgroundConnection['descriptor']
  readonly closed: Promise<void>
}

/** Waits for the owner of the data folder and its brain, and attaches. */
export async function attachClient(dataDir: string, signal = AbortSignal.timeout(30_000)): Promise<Client> {
  const business = new Emitter<unknown>()
  const ready = Promise.withResolvers<void>()
  const closed = Promise.withResolvers<void>()
  const connection = await connectWhenUp(dataDir, signal, {
    receive(message) {
      if (message.kind === 'business') business.fire(message.message)
      if (message.kind === 'status' && BackgroundStatusSchema.parse(message.state).state === 'ready') ready.resolve()
    },
    closed: closed.resolve,
  })
  // The hooks already listen when the state is asked for, so an owner that gets ready in between
  // is noticed one way or the other.
  const state = IndependentBackgroundStateSchema.parse(await connection.control({ type: 'state' }, signal))
  // A connection that closes first ends the wait as well; otherwise it would hang on a status that
  // can't come any more.
  if (state.lifecycle !== 'ready') await Promise.race([ready.promise, closed.promise])
  await connection.control({ type: 'attach' }, signal)
  // The peer knows nothing of the connection: what it posts is wrapped here, and `receive` unwraps
  // what comes in.
  const port = { post: (message: unknown) => connection.send({ kind: 'business', message }), onMessage: business.event }
  const brain = createPeer(port, { methods: Methods, events: Events })
  return {
    brain,
    control: connection.control,
    // Read again, for only now it surely names the brain.
    descriptor: await readDescriptor(dataDir),
    closed: closed.promise,
    [Symbol.dispose]() {
      // The peer goes first, while the connection under it is still open.
      brain.dispose()
      connection.close()
    },
  }
}

type Hooks = Pick<Parameters<typeof connectBackground>[0], 'receive' | 'closed'>

async function connectWhenUp(dataDir: string, signal: AbortSignal, hooks: Hooks): Promise<BackgroundConnection> {
  for (;;) {
    try {
      // Read anew on each turn, as an owner that starts meanwhile may write another descriptor.
      const { version } = await readDescriptor(dataDir)
      return await connectBackground({ dataDir, version, signal, ...hooks })
    } catch (error) {
      // ENOENT means that a file or socket isn't there yet, ECONNREFUSED that nobody listens on
      // it. Both can pass while an owner starts; other errors go to the caller at once.
      if (errorCode(error) !== 'ENOENT' && errorCode(error) !== 'ECONNREFUSED') throw error
      await sleep(20, signal)
    }
  }
}
