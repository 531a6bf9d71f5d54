import { spawn, type ChildProcess } from 'node:child_process'
import { readFileSync, statSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'

import { writePrivateFile } from '#platform/base/privateFile.ts'
import { untilAborted } from '#platform/base/wait.ts'

const MAX_ENTRIES = 256
const MAX_ENTRY_LENGTH = 4096
const MAX_OUTPUT_LENGTH = 64 * 1024
const TIMEOUT_MS = 3_000
const GRACE_MS = 5_000

/** They set the value apart from what the shell's start-up files print. */
const START = '__VESKBOT_PATH_START__'
const END = '__VESKBOT_PATH_END__'

const cacheFile = (dataDir: string): string => join(dataDir, 'cache', 'terminal-path.json')

/** The folders found last time; none on any failure. Read synchronously: the first brain starts with it. */
export function readCachedLoginShellPath(dataDir: string, platform: NodeJS.Platform): string[] {
  if (platform === 'win32') return []
  try {
    const content: unknown = JSON.parse(readFileSync(cacheFile(dataDir), 'utf8'))
    const path: unknown = typeof content === 'object' && content && 'path' in content ? content.path : undefined
    if (!Array.isArray(path) || path.length > MAX_ENTRIES) return []
    return path.filter((entry) => typeof entry === 'string').filter((entry) => isUsable(entry) && isFolderNow(entry))
  } catch {
    return []
  }
}

function isFolderNow(path: string): boolean {
  try {
    return statSync(path).isDirectory()
  } catch {
    return false
  }
}

export async function writeCachedLoginShellPath(dataDir: string, path: readonly string[]): Promise<void> {
  await writePrivateFile(cacheFile(dataDir), JSON.stringify({ path }))
}

/** The folders of PATH as the person's login shell builds it, or undefined when that can't be learnt. */
export async function readLoginShellPath(
  platform: NodeJS.Platform,
  env: NodeJS.ProcessEnv,
  cancel: AbortSignal,
): Promise<string[] | undefined> {
  if (platform === 'win32') return undefined
  const signal = AbortSignal.any([cancel, AbortSignal.timeout(TIMEOUT_MS)])
  try {
    return await untilAborted(runShell(shellFor(platform, env), env, signal).then(readFolders), signal)
  } catch {
    return undefined
  }
}

async function readFolders(output: string): Promise<string[] | undefined> {
  const value = output.match(new RegExp(`${START}(.*?)${END}`, 's'))?.[1]
  if (value === undefined) return undefined
  const candidates = [...new Set(value.split(':'))].filter(isUsable)
  const exists = await Promise.all(candidates.map(isFolder))
  const folders = candidates.filter((_, index) => exists[index])
  return folders.length > MAX_ENTRIES ? undefined : folders
}

const isUsable = (entry: string): boolean => isAbsolute(entry) && entry.length <= MAX_ENTRY_LENGTH && !/[\0\r\n]/.test(entry)

const isFolder = async (path: string): Promise<boolean> => {
  try {
    return (await stat(path)).isDirectory()
  } catch {
    return false
  }
}

function shellFor(platform: NodeJS.Platform, { SHELL }: NodeJS.ProcessEnv): string {
  if (SHELL === '/bin/zsh' || SHELL === '/bin/bash') return SHELL
  return platform === 'darwin' ? '/bin/zsh' : '/bin/bash'
}

/**
 * What a shell has at a sign-in. The rest is that of whatever started the application, such as an editor or a package
 * manager with folders of its own at the head of the path.
 */
const signInEnvironment = (env: NodeJS.ProcessEnv): NodeJS.ProcessEnv => ({
  ...Object.fromEntries(Object.entries(env).filter(([name]) => /^(?:HOME|USER|LOGNAME|SHELL|LANG|LANGUAGE|LC_\w+|TZ|TMPDIR|XDG_\w+)$/.test(name))),
  PATH: '/usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin',
})

/** What the shell prints. Its end and that of the output are two things: what it left running may hold the output open. */
async function runShell(shell: string, env: NodeJS.ProcessEnv, signal: AbortSignal): Promise<string> {
  const { promise, resolve, reject } = Promise.withResolvers<string>()
  const child = spawn(shell, ['-lic', `printf '${START}%s${END}' "$PATH"`], {
    env: signInEnvironment(env),
    stdio: ['ignore', 'pipe', 'ignore'],
    // Leader of a group of its own, so that everything it starts can be ended with it.
    detached: true,
  })
  let output = ''
  let exited = false
  const finish = (): void => {
    if (exited && output.includes(END)) resolve(output)
  }
  child.stdout.setEncoding('utf8').on('data', (text: string) => {
    output += text
    if (output.length > MAX_OUTPUT_LENGTH) reject(new Error('Too much output'))
    else finish()
  })
  child.once('error', reject)
  child.once('exit', (code) => {
    exited = true
    if (code === 0) finish()
    else reject(new Error('The shell failed'))
  })
  child.once('close', () => resolve(output))
  try {
    return await untilAborted(promise, signal)
  } finally {
    endGroup(child)
    child.stdout.destroy()
    child.unref()
  }
}

/**
 * As a terminal that is closed: what the start-up files run can still clean up, where a kill would leave its locks behind.
 * Only a shell that takes no notice is killed with all of its group.
 */
function endGroup(shell: ChildProcess): void {
  signalGroup(shell, 'SIGHUP')
  if (shell.exitCode !== null || shell.signalCode !== null) return
  const timer = setTimeout(() => signalGroup(shell, 'SIGKILL'), GRACE_MS).unref()
  shell.once('exit', () => clearTimeout(timer))
}

function signalGroup({ pid }: ChildProcess, signal: NodeJS.Signals): void {
  if (pid === undefined) return
  try {
    process.kill(-pid, signal)
  } catch {
    // Nothing of it is left.
  }
}
