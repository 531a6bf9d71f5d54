import { once } from 'node:events'
import type { Server } from 'node:net'
import { StringDecoder } from 'node:string_decoder'

import { ExecError } from '../base/execError.ts'
import { sleep } from '../base/wait.ts'
import type { ConfinedProcess } from './confinedProcess.ts'
import { startOnLinux } from './linux.ts'
import { BoundedText } from './output.ts'
import { publish } from './publish.ts'
import type { CommandEnd, SandboxedCommand, SandboxOptions, SandboxRules } from './sandbox.types.ts'
import { startUnconfined, type UnconfinedOptions } from './unconfined.ts'

export { availability, type ProtectionPackage, type SandboxAvailability } from './availability.ts'
export type * from './sandbox.types.ts'

const MAX_OUTPUT = 64 * 1024
/** How long a command may take to end by itself: long enough to remove a lock, too short for people to notice. */
const GRACE_MS = 300

/**
 * Runs a shell command that nobody has to trust. Each has a sandbox of its own, so any number with different rules run
 * side by side. It fails with "isolation_unavailable" where `availability` says no.
 */
export async function spawn(command: string, options: SandboxOptions): Promise<SandboxedCommand> {
  options.signal?.throwIfAborted()
  return follow(await start(command, options), options)
}

/** Runs a shell command with all that the person may do, for which they have to be asked. */
export async function spawnUnconfined(command: string, options: Omit<SandboxOptions, keyof SandboxRules> & UnconfinedOptions): Promise<SandboxedCommand> {
  options.signal?.throwIfAborted()
  return follow(startUnconfined(command, options), options)
}

function follow(confined: ConfinedProcess, options: Omit<SandboxOptions, keyof SandboxRules>): SandboxedCommand {
  const startedAt = performance.now()
  const { child } = confined
  const output = new BoundedText(options.maxOutput ?? MAX_OUTPUT)
  const decoder = new StringDecoder('utf8')
  const errorDecoder = new StringDecoder('utf8')
  const onOutput = (piece: Buffer): void => {
    const text = decoder.write(piece)
    output.add(text)
    if (text) options.onOutput?.(text)
  }
  child.stdout?.on('data', onOutput)
  // Without `onErrors` it has only what the shell says of a command that it can't read.
  child.stderr?.on('data', (piece: Buffer) => (options.onErrors ? options.onErrors(errorDecoder.write(piece)) : onOutput(piece)))
  // Writing to a command that has ended is told to whoever writes.
  child.stdin?.on('error', () => {})

  const published = new Map<number, Promise<Server>>()
  let isStopped = false
  const stop = async (): Promise<CommandEnd> => {
    if (!isStopped && child.exitCode === null && child.signalCode === null) {
      isStopped = true
      await confined.terminate()
      await Promise.race([ended, sleep(GRACE_MS)])
      await confined.kill()
    }
    return ended
  }
  const onAbort = (): void => void stop()

  const ended = (async (): Promise<CommandEnd> => {
    try {
      const closed = once(child, 'close')
      // A command that could not be started fails here once, and nobody would hear of the other.
      closed.catch(() => {})
      await once(child, 'exit')
      // Only where the system doesn't do it; the output stays open as long as one of them runs.
      await confined.kill()
      await closed
      const failure = isStopped ? undefined : confined.startFailure()
      if (failure !== undefined) throw new ExecError('isolation_unavailable', 'isolation_start_failed', { cause: new Error(failure) })
      const exitCode = isStopped ? null : child.exitCode
      return { exitCode, stopped: isStopped, ...output.result(), durationMs: Math.round(performance.now() - startedAt) }
    } finally {
      options.signal?.removeEventListener('abort', onAbort)
      for (const server of published.values()) void server.then((open) => open.close())
      confined.dispose()
    }
  })()
  // Whoever doesn't wait for the end isn't told of a failure either.
  ended.catch(() => {})
  options.signal?.addEventListener('abort', onAbort, { once: true })
  if (options.signal?.aborted) onAbort()

  return {
    pid: child.pid ?? 0,
    ended,
    stop,
    async write(text) {
      const { stdin } = child
      if (!stdin?.writable) throw new ExecError('closed')
      const { promise, resolve, reject } = Promise.withResolvers<void>()
      stdin.write(text, (error) => (error ? reject(new ExecError('closed', undefined, { cause: error })) : resolve()))
      return promise
    },
    closeInput: () => void child.stdin?.end(),
    ports: () => confined.ports(),
    processes: () => confined.processes(),
    async publish(port) {
      if (!confined.connect) return port
      const server = published.get(port) ?? publish(port, confined.connect)
      published.set(port, server)
      const address = (await server).address()
      if (address === null || typeof address === 'string') throw new ExecError('closed')
      return address.port
    },
  }
}

async function start(command: string, options: SandboxOptions): Promise<ConfinedProcess> {
  if (process.platform === 'linux') return startOnLinux(command, options)
  if (process.platform === 'darwin') return (await import('./macos.ts')).startOnMac(command, options)
  throw new ExecError('isolation_unavailable', 'unsupported_platform')
}
