import { spawn } from 'node:child_process'
import { devNull } from 'node:os'

import { ExecError } from '../base/execError.ts'
import { errorCode } from '../base/systemError.ts'
import { isGitThere } from './available.ts'

export interface GitProcessOptions {
  readonly cwd: string
  readonly signal: AbortSignal
  readonly timeoutMs?: number
  /** What is longer is cut off, and Git ended. */
  readonly maxBytes?: number
  readonly input?: string
  readonly env?: Readonly<Record<string, string>>
  readonly hasHooks?: boolean
}

export interface GitOutput {
  /** Nothing when Git was ended because of `maxBytes`. */
  readonly exitCode: number | null
  readonly bytes: Buffer
  /** The same as text. */
  readonly stdout: string
  readonly stderr: string
  readonly truncated: boolean
}

const TIMEOUT_MS = 30_000
const MAX_BYTES = 16 * 1024 * 1024
const MAX_ERROR = 8_000

/** What holds for every repository that Git meets, submodules included. */
const SETTINGS = {
  'core.fsmonitor': 'false', 'core.hooksPath': devNull, 'core.alternateRefsCommand': '', 'core.quotePath': 'false', 'protocol.ext.allow': 'never',
  'submodule.recurse': 'false', 'fetch.recurseSubmodules': 'false', 'push.recurseSubmodules': 'no', 'diff.ignoreSubmodules': 'dirty',
  'status.submoduleSummary': 'false', 'gc.auto': '0', 'maintenance.auto': 'false',
  // Nobody is there to give a passphrase.
  'commit.gpgSign': 'false', 'tag.gpgSign': 'false', 'log.showSignature': 'false',
}

/** Starts Git as it is; whoever calls it sees to it that no repository's own configuration is read. */
export async function runGit(args: readonly string[], options: GitProcessOptions): Promise<GitOutput> {
  const { cwd, signal, input, maxBytes = MAX_BYTES } = options
  const timeout = AbortSignal.timeout(options.timeoutMs ?? TIMEOUT_MS)
  const ending = AbortSignal.any([signal, timeout])
  signal.throwIfAborted()
  if (!(await isGitThere())) throw new ExecError('git_unavailable')
  const settings = Object.entries(SETTINGS).filter(([key]) => !(options.hasHooks && key === 'core.hooksPath'))
  const child = spawn('git', ['--no-pager', ...settings.flatMap(([key, value]) => ['-c', `${key}=${value}`]), ...args], {
    cwd, env: { ...environment(), ...options.env }, detached: process.platform !== 'win32', windowsHide: true,
  })
  const end = (): void => endGroup(child.pid)
  ending.addEventListener('abort', end, { once: true })

  const chunks: Buffer[] = []
  let length = 0
  let stderr = ''
  child.stdout.on('data', (chunk: Buffer) => {
    if (length > maxBytes) return
    chunks.push(chunk)
    length += chunk.length
    if (length > maxBytes) end()
  })
  child.stderr.on('data', (chunk: Buffer) => (stderr = (stderr + chunk.toString()).slice(-MAX_ERROR)))
  // Git may end before it has read everything, and then tells why in another way.
  child.stdin.on('error', () => {}).end(input)
  const { promise: exited, resolve, reject } = Promise.withResolvers<number | null>()
  child.once('error', reject).once('close', resolve)
  try {
    const exitCode = await exited
    signal.throwIfAborted()
    if (timeout.aborted) throw new ExecError('timeout')
    const bytes = Buffer.concat(chunks).subarray(0, maxBytes)
    return { exitCode, bytes, get stdout() { return bytes.toString() }, stderr, truncated: length > maxBytes }
  } catch (error) {
    throw errorCode(error) === 'ENOENT' ? new ExecError('git_unavailable', undefined, { cause: error }) : error
  } finally {
    ending.removeEventListener('abort', end)
  }
}

/** Without the variables by which a parent that is Git itself, or a person, sends it elsewhere. */
function environment(): Record<string, string | undefined> {
  const own = Object.entries(process.env).filter(([name]) => !name.startsWith('GIT_'))
  return {
    ...Object.fromEntries(own),
    LC_ALL: 'C.UTF-8', GIT_TERMINAL_PROMPT: '0', GIT_ASKPASS: '', SSH_ASKPASS: '', SSH_ASKPASS_REQUIRE: 'never',
    GIT_EDITOR: ':', GIT_SEQUENCE_EDITOR: ':', GIT_TEMPLATE_DIR: '', GIT_OPTIONAL_LOCKS: '0',
  }
}

/** Git starts others, such as ssh, which would hold its output open. */
function endGroup(pid: number | undefined): void {
  if (pid === undefined) return
  try {
    process.kill(process.platform === 'win32' ? pid : -pid, 'SIGKILL')
  } catch {
    // It has ended meanwhile.
  }
}
