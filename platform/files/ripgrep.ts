import { spawn } from 'node:child_process'

import { findProgram } from '../base/findProgram.ts'

/** Neither the person's own settings nor Git's inner files have a part in it. */
const ALWAYS = ['--no-config', '--color=never', '--hidden', '--glob=!.git', '--null']
const MAX_ERRORS = 64 * 1024
/** Behind the three that every program has. */
const FIRST_FILE = 3

/** The position of an open file that the program names. */
export const positionOf = (name: string): number => Number(/\d+$/.exec(name)?.[0]) - FIRST_FILE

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
  /** Open files to search in its place, which are named by their positions. */
  readonly files?: readonly number[] | undefined
  readonly signal: AbortSignal
}

/** Runs it and hands over what it puts out, until there is no more or `take` has had enough; gives what it complained about. */
export async function ripgrep(args: readonly string[], { program, cwd, files, signal }: RipgrepOptions, take: (text: string) => boolean): Promise<string> {
  signal.throwIfAborted()
  const places = files?.map((_, index) => `/dev/fd/${index + FIRST_FILE}`) ?? ['./']
  const child = spawn(program, [...ALWAYS, ...args, ...places], { cwd, stdio: ['ignore', 'pipe', 'pipe', ...(files ?? [])], windowsHide: true })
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
