import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { MessageChannel, type MessagePort } from 'node:worker_threads'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { createPeer, type Peer } from '#contract/rpc/peer.ts'
import type { RpcPort } from '#contract/rpc/port.ts'

import { createRedactor } from '../log/redactor.ts'
import type { BrainHost } from './process/hostClient.ts'
import type { BrainRuntime } from './process/runtime.types.ts'
import { startDesktopBrain } from './runtime.ts'

/** A running brain and a client of it, as an interface is one. */
export interface TestBrain {
  readonly client: Peer<Methods, Events>
  readonly runtime: BrainRuntime
  readonly log: readonly unknown[]
  stop(): Promise<void>
}

/** For one test; gone with it. */
export async function createDataFolder(): Promise<{ path: string } & AsyncDisposable> {
  const path = await mkdtemp(join(tmpdir(), 'brain-'))
  return { path, [Symbol.asyncDispose]: () => rm(path, { recursive: true, force: true }) }
}

export async function startTestBrain(dataDir: string, host: Partial<BrainHost> = {}): Promise<TestBrain> {
  const { port1, port2 } = new MessageChannel()
  const client = createPeer(portOf(port1), { methods: Methods, events: Events })
  const log: unknown[] = []
  const runtime = await startDesktopBrain({
    dataDir,
    resourcesDir: dataDir,
    version: '1.2.3:abc',
    platform: 'linux',
    dev: false,
    interactiveAttached: true,
    port: portOf(port2),
    host: { ...testHost, ...host } as BrainHost,
    logger: { info: () => {}, warn: (entry) => log.push(entry), error: (entry) => log.push(entry) },
    redactor: createRedactor(),
    signal: new AbortController().signal,
    requestSource: () => undefined,
    startupProgress: () => {},
    backgroundControlIdle: () => true,
  })
  return {
    client,
    runtime,
    log,
    async stop() {
      await runtime.stop()
      client.dispose()
    },
  }
}

/** A desktop whose key ring turns texts around, and which has one key in its environment. */
const testHost: Partial<BrainHost> = {
  secrets: {
    isAvailable: async () => true,
    encrypt: async (plain: string) => Buffer.from(plain).reverse(),
    decrypt: async (cipher: Uint8Array) => Buffer.from(cipher).reverse().toString(),
  },
  env: {
    detect: async () => ['OPENAI_API_KEY'],
    read: async (name: string) => (name === 'OPENAI_API_KEY' ? 'sk-from-the-environment' : undefined),
  },
}

const portOf = (port: MessagePort): RpcPort => ({
  post: (message) => port.postMessage(message),
  onMessage(listener) {
    port.on('message', listener)
    return () => void port.off('message', listener)
  },
  dispose: () => port.close(),
})
