import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { MessageChannel, type MessagePort } from 'node:worker_threads'

import { Events } from '#contract/events.ts'
import { HostMethods } from '#contract/host/methods.ts'
import { Methods } from '#contract/methods.ts'
import type { KeepAwakeRequest, RoutineControl } from '#contract/routines/power.ts'
import { createPeer, type Peer } from '#contract/rpc/peer.ts'
import type { RpcPort } from '#contract/rpc/port.ts'
import type { Name, Payload } from '#contract/rpc/tables.ts'

import { ImportHost } from '../host/connectors/importHost.ts'
import { allowedFile } from '../host/opening/allowedFile.ts'
import type { Logger } from '../log/logger.ts'
import { withNamedRedaction } from '../log/namedRedaction.ts'
import { createRedactor } from '../log/redactor.ts'
import { createControlSource } from './process/controlSource.ts'
import { type BrainHost, createBrainHost } from './process/hostClient.ts'
import type { BrainRuntime } from './process/runtime.types.ts'
import * as registry from './registry.generated.ts'
import { type Parts, startDesktopBrain } from './runtime.ts'

/** A running brain and a client of it, as an interface is one. */
export interface TestBrain {
  readonly client: Peer<Methods, Events>
  readonly runtime: BrainRuntime
  readonly log: readonly unknown[]
  /** What the desktop was asked to stay awake for. */
  readonly awake: readonly KeepAwakeRequest[]
  /** The folders that the person picks next; none when there are no more. */
  readonly picks: string[]
  /** The same with files. */
  readonly files: string[]
  /** What the person does with the pages that open in their browser. */
  readonly browser: { visit: (url: string) => void }
  /** The next event of this name that matches. */
  next<Event extends Name<Events>>(event: Event, matches?: (payload: Payload<Events, Event>) => boolean): Promise<Payload<Events, Event>>
  stop(): Promise<void>
}

/** For one test; gone with it. */
export async function createDataFolder(): Promise<{ path: string } & AsyncDisposable> {
  const path = await mkdtemp(join(tmpdir(), 'brain-'))
  // `force` makes it no error if the test has removed the folder itself.
  return { path, [Symbol.asyncDispose]: () => rm(path, { recursive: true, force: true }) }
}

/** `added` stands beside the brain's own parts. */
export async function startTestBrain(dataDir: string, added: Partial<Parts> = {}): Promise<TestBrain> {
  const { port1, port2 } = new MessageChannel()
  const client = createPeer(portOf(port1), { methods: Methods, events: Events })
  const log: unknown[] = []
  // Keeps the first argument of each warning and error for the test to look at, and drops what is
  // merely information.
  const logger: Logger = { info: () => {}, warn: (entry) => log.push(entry), error: (entry) => log.push(entry) }
  const desktop = testDesktop(dataDir, logger)
  // The spreads put `added` last, so a part with the name of a registered one takes its place
  // instead of standing beside it. That is how a test swaps a single service or tool.
  const runtime = await startDesktopBrain({
    dataDir,
    resourcesDir: dataDir,
    version: '1.2.3:abc',
    platform: 'linux',
    dev: false,
    interactiveAttached: true,
    port: portOf(port2),
    host: desktop.host,
    logger,
    redactor: withNamedRedaction(createRedactor()),
    signal: new AbortController().signal,
    requestSource: () => undefined,
    startupProgress: () => {},
    backgroundControlIdle: () => true,
  }, {
    services: { ...registry.services, ...added.services },
    tools: { ...registry.tools, ...added.tools },
    extensions: { ...registry.extensions, ...added.extensions },
  })
  let stopping: Promise<void> | undefined
  const stop = async (): Promise<void> => {
    // The runtime goes first, while the client and the desktop can still answer what it asks on
    // its way out.
    await runtime.stop()
    client.dispose()
    desktop[Symbol.dispose]()
  }
  return {
    client, runtime, log, awake: desktop.awake, picks: desktop.picks, files: desktop.files, browser: desktop.browser,
    // Hears only what comes after the call, so ask for the event before the step that causes it.
    // Without a match the promise stays open, and the test waits until its own time limit.
    next: (event, matches = () => true) =>
      new Promise((resolve) => {
        const unsubscribe = client.on(event, (payload) => {
          if (!matches(payload)) return
          // Taken off at the first match, so that later events of the same name no longer reach
          // this listener.
          unsubscribe()
          resolve(payload)
        })
      }),
    // The first call keeps its promise and later ones get the same, so a test can stop the brain
    // by hand and again in its clean-up without the runtime being stopped twice. A failure is kept
    // as well.
    stop: () => (stopping ??= stop()),
  }
}

/** A desktop whose key ring turns texts around, which has one key in its environment, and shows what it is allowed to. */
function testDesktop(dataDir: string, logger: Logger): { host: BrainHost; awake: KeepAwakeRequest[]; picks: string[]; files: string[]; browser: TestBrain['browser'] } & Disposable {
  const { port1, port2 } = new MessageChannel()
  const desktop = createPeer(portOf(port1), { methods: HostMethods, events: {} })
  desktop.handle('host.secrets.isAvailable', () => true)
  // Turns the bytes around, not the characters: "abc" is 97 98 99 and becomes 99 98 97, and
  // `decrypt` turns it back before it reads the text. Characters of several bytes come through
  // whole that way.
  desktop.handle('host.secrets.encrypt', ({ plain }) => new Uint8Array(Buffer.from(plain).reverse()))
  desktop.handle('host.secrets.decrypt', ({ cipher }) => Buffer.from(cipher).reverse().toString())
  desktop.handle('host.env.detect', () => ['OPENAI_API_KEY'])
  desktop.handle('host.env.read', ({ name }) => (name === 'OPENAI_API_KEY' ? 'sk-from-the-environment' : null))
  // Does no more than put the path through `allowedFile` with the roots that the brain sent. A
  // throw from there fails the brain's call; otherwise it gets null and nothing is opened.
  desktop.handle('host.revealPath', async ({ path, allowedRoots }) => {
    await allowedFile(path, allowedRoots, { folders: true })
    return null
  })
  // An object and not a bare function, since the handler looks up `visit` at each call: a test can
  // put its own there after the brain has started.
  const browser = { visit: (_url: string): void => {} }
  desktop.handle('host.openExternal', ({ url }) => {
    browser.visit(url)
    return null
  })
  // The test holds this same array. After pushing '/a' and '/b', the first pick gives '/a', the
  // second '/b' and the third null, as if the person had cancelled.
  const picks: string[] = []
  desktop.handle('host.pickFolder', () => picks.shift() ?? null)
  const files: string[] = []
  desktop.handle('host.skills.pickFile', () => files.shift() ?? null)
  // The file that the person chooses is the one that they saved last.
  let team = ''
  desktop.handle('host.teams.save', ({ archive }) => {
    team = archive
    return { saved: true }
  })
  // A fixed path, which `host.teams.read` takes no notice of: the archive stays in memory and no
  // file is written.
  desktop.handle('host.teams.pickFile', () => '/team.veskbot')
  desktop.handle('host.teams.read', () => team)
  // The import host takes from `picks` too, so folders and connector imports have to be pushed in
  // the order in which the test will ask for them.
  const imports = new ImportHost({ dataDir, closing: new AbortController().signal, pick: async () => picks.shift() ?? null, onStop: () => {} })
  desktop.handle('host.connectors.pick', ({ kind }) => imports.pick(kind))
  desktop.handle('host.connectors.adopt', ({ path, temporary }) => imports.adopt(path, temporary))
  desktop.handle('host.connectors.read', ({ selectionId, installationId }) => imports.read(selectionId, installationId))
  desktop.handle('host.connectors.materialize', async (order) => {
    await imports.materialize(order)
    return null
  })
  desktop.handle('host.connectors.release', async ({ selectionId }) => {
    await imports.release(selectionId)
    return null
  })
  const awake: KeepAwakeRequest[] = []
  desktop.handle('host.keepAwake', (request) => {
    awake.push(request)
    // Tells the brain that nothing is being kept awake, under the lease it asked with; the request
    // itself stays in `awake`.
    return { status: 'off', leaseId: request.leaseId, expiresAt: null }
  })
  const controls = createControlSource<RoutineControl>(() => undefined, () => {})
  const peer = createPeer(portOf(port2), { methods: HostMethods, events: {} })
  return { host: createBrainHost(peer, logger, controls), awake, picks, files, browser, [Symbol.dispose]: () => peer.dispose() }
}

/**
 * Node hands the listener of `on` the value itself, not an event around it, so it can be passed on
 * as it is. `off` needs the very same function, which is why it is kept by the closure.
 */
const portOf = (port: MessagePort): RpcPort => ({
  post: (message) => port.postMessage(message),
  onMessage(listener) {
    port.on('message', listener)
    return () => void port.off('message', listener)
  },
  // Closing one end of a channel ends the other end too.
  dispose: () => port.close(),
})
