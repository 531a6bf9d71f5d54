import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** A role of the built program in the foreground; killed when it outlives its test. */
export interface Program extends AsyncDisposable {
  readonly pid: number
  /** The exit code, or null after a signal. */
  readonly ended: Promise<number | null>
}

export const startOwner = (dataDir: string): Program => startProgram(dataDir, ['--veskbot-background'])

const ownFolder = join(import.meta.dirname, '..')

export function startProgram(
  dataDir: string | undefined,
  argv: readonly string[] = [],
  environment: NodeJS.ProcessEnv = {},
  folder = ownFolder,
): Program {
  const launcher = join(folder, 'bin', 'veskbot')
  const env = { ...process.env, VESKBOT_DATA_DIR: dataDir, ...environment }
  const program = spawn(launcher, argv, { env, stdio: ['ignore', 'ignore', 'inherit'] })
  if (program.pid === undefined) throw new Error('The program could not be started')
  const ended = once(program, 'exit').then(([code]: (number | null)[]) => code ?? null)
  return {
    pid: program.pid,
    ended,
    async [Symbol.asyncDispose]() {
      program.kill('SIGKILL')
      await ended
    },
  }
}

/** For one test; gone with it. */
export async function createDataFolder(): Promise<{ path: string } & AsyncDisposable> {
  const path = await mkdtemp(join(tmpdir(), 'data-'))
  return { path, [Symbol.asyncDispose]: () => rm(path, { recursive: true, force: true, maxRetries: 5 }) }
}
