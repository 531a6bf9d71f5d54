import { spawn } from 'node:child_process'

import { findProgram } from '../sandbox/findProgram.ts'

/** Neither the person's own settings nor Git's inner files have a part in it. */
const ALWAYS = ['--no-config', '--color=never', '--hidden', '--glob=!.git', '--null']
const MAX_ERRORS = 64 * 1024

let program: Promise<string | undefined> | undefined

/** Where the program is; it may be installed later. */
export async function findRipgrep(): Promise<string | undefined> {
  const found = await (program ??= findProgram('rg'))
  if (found === undefined) program = undefined
  return found
}

export interface RipgrepOptions {
  readonly program: string
  /** The folder to search. */
  readonly cwd: string
  /** An open file to search in its place. */
  readonly file?: number | undefined
  readonly signal: AbortSignal
}

/** Runs it and hands over what it puts out, until there is no more or `take` has had enough; gives what it complained about. */
export async function ripgrep(args: readonly string[], { program, cwd, file, signal }: RipgrepOptions, take: (text: string) => boolean): Promise<string> {
  signal.throwIfAborted()
  const child = spawn(program, [...ALWAYS, ...args, file === undefined ? './' : '-'], { cwd, stdio: [file ?? 'ignore', 'pipe', 'pipe'], windowsHide: true })
  const end = (): void => void child.kill('SIGKILL')
  signal.addEventListener('abort', end, { once: true })
  let errors = ''
  let hasEnough = false
  child.stdout?.setEncoding('utf8').on('data', (text: string) => {
    if (hasEnough) return
    hasEnough = !take(text)
    if (hasEnough) end()
  })
  child.stderr?.setEncoding('utf8').on('data', (text: string) => (errors = (errors + text).slice(0, MAX_ERRORS)))
  const { promise: closed, resolve, reject } = Promise.withResolvers<void>()
  child.once('error', reject).once('close', () => resolve())
  try {
    await closed
  } finally {
    signal.removeEventListener('abort', end)
  }
  signal.throwIfAborted()
  return errors
}
