import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** The built program with its owner in the foreground; killed when it outlives its test. */
export interface Owner extends AsyncDisposable {
  readonly pid: number
  /** The exit code, or null after a signal. */
  readonly ended: Promise<number | null>
}

export function startOwner(dataDir: string): Owner {
  const launcher = join(import.meta.dirname, '..', 'bin', 'veskbot')
  const env = { ...process.env, VESKBOT_DATA_DIR: dataDir }
  const owner = spawn(launcher, ['--veskbot-background'], { env, stdio: ['ignore', 'ignore', 'inherit'] })
  if (owner.pid === undefined) throw new Error('The program could not be started')
  const ended = once(owner, 'exit').then(([code]: (number | null)[]) => code ?? null)
  return {
    pid: owner.pid,
    ended,
    async [Symbol.asyncDispose]() {
      owner.kill('SIGKILL')
      await ended
    },
  }
}

/** For one test; gone with it. */
export async function createDataFolder(): Promise<{ path: string } & AsyncDisposable> {
  const path = await mkdtemp(join(tmpdir(), 'data-'))
  return { path, [Symbol.asyncDispose]: () => rm(path, { recursive: true, force: true, maxRetries: 5 }) }
}
