import { stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

import { ExecError } from '../base/execError.ts'
import { shellWord } from '../base/shellWord.ts'
import { unlessMissing } from '../base/systemError.ts'
import { git, type GitOptions, readGit } from './git.ts'
import type { Repository } from './repository.ts'
import { standIn } from './safeConfiguration.ts'

export interface Remote {
  readonly name: string
  readonly fetch: Address
  readonly push: Address
}

export interface Address {
  readonly url: string
  /** Nothing for a folder of this computer. */
  readonly host: string | undefined
  readonly isSupported: boolean
}

/** All others start a program of their name. */
const TRANSPORTS = ['file', 'git', 'http', 'https', 'ssh']

export async function readRemotes(options: GitOptions): Promise<Remote[]> {
  // Git prints one line for each address, such as "origin", a tab, "/a/b.git (push)". A partial
  // clone adds its filter in brackets, which the pattern drops. A remote with two push addresses
  // has two push lines.
  const lines = (await readGit(['remote', '--verbose'], options)).matchAll(/^([^\t]+)\t(.*) \((fetch|push)\)(?: \[.+\])?$/gm)
  const found = Map.groupBy(Array.from(lines, ([, name = '', url = '', way = '']) => ({ name, url, way })), ({ name }) => name)
  return Array.from(found, ([name, entries]) => {
    const address = (wanted: string): Address => {
      const urls = entries.filter(({ way }) => way === wanted).map(({ url }) => url)
      // Without a line for this direction the address is the empty string, which `addressOf` calls
      // unsupported.
      const known = addressOf(urls[0] ?? '')
      // One push to several places could succeed in some of them.
      return { ...known, isSupported: known.isSupported && urls.length === 1 }
    }
    return { name, fetch: address('fetch'), push: address('push') }
  })
}

export function addressOf(url: string): Address {
  const scheme = /^([a-z][a-z0-9+.-]*):\/\//i.exec(url)?.[1]?.toLowerCase()
  if (scheme !== undefined) {
    const host = URL.parse(url)?.hostname || undefined
    return { url, host, isSupported: TRANSPORTS.includes(scheme) && (scheme === 'file') === (host === undefined) }
  }
  // "name::address" is handed to a program called after the name.
  if (url === '' || /^[^/:]+::/.test(url)) return { url, host: undefined, isSupported: false }
  const host = /^(?:[^/:@]+@)?([^/:]{2,}):/.exec(url)?.[1]
  // With a leading dash it could be taken for an option.
  return { url, host, isSupported: !url.startsWith('-') }
}

/** Like a push, it never asks anybody for a password. */
export async function fetchFrom(remote: Remote, refspec: string, options: RemoteOptions): Promise<void> {
  await talk(remote.fetch, 'upload-pack', (program) => ['fetch', '--quiet', '--no-recurse-submodules', ...program, remote.name, refspec], options)
}

export async function pushTo(remote: Remote, refspec: string, options: RemoteOptions): Promise<void> {
  // `push.followTags` may be set in the repository's configuration, so without `--no-follow-tags`
  // a push could send more than the refspec names.
  await talk(remote.push, 'receive-pack', (program) => ['push', '--porcelain', '--no-verify', '--no-follow-tags', ...program, remote.name, refspec], options)
}

export interface RemoteOptions extends GitOptions {
  readonly repository: Repository
}

export type RemoteFailure =
  /** Nobody knows whether it took place. */
  | 'uncertain' | 'unavailable' | 'unsupported' | 'auth' | 'rejected' | 'diverged' | 'network'

export class RemoteError extends Error {
  override readonly name = 'RemoteError'
  readonly reason: RemoteFailure

  constructor(reason: RemoteFailure, options?: ErrorOptions) {
    super(reason, options)
    this.reason = reason
  }
}

async function talk(
  address: Address,
  program: 'upload-pack' | 'receive-pack',
  line: (program: readonly string[]) => readonly string[],
  { repository, ...options }: RemoteOptions,
): Promise<void> {
  // The address only decides how the call is prepared. Git itself is given the remote's name and
  // looks up the URL. A relative path counts from the repository's folder, not from `cwd`.
  const other = address.host === undefined ? await localRepository(address.url, repository.folder) : undefined
  if (address.host === undefined && !other) throw new RemoteError('unavailable')
  const common = other && (await standIn(other, false, options.signal))
  const env = { ...options.env, GIT_ALLOW_PROTOCOL: TRANSPORTS.join(':') }
  // Git would read the other folder's own configuration and run its hooks, both of which a Bot may have written.
  const safe = common ? [`--${program}=GIT_COMMON_DIR=${shellWord(common.folder)} git -c core.hooksPath=/dev/null -c core.fsmonitor=false -c gc.auto=0 -c receive.autogc=false ${program}`] : []
  try {
    const { exitCode, stdout, stderr } = await git(line(safe), { ...options, env })
    // Both outputs are searched, because `push --porcelain` reports rejected refs on stdout.
    if (exitCode !== 0) throw new RemoteError(reasonOf(`${stdout}\n${stderr}`, program === 'receive-pack'), { cause: new Error(stderr.trim()) })
  } catch (error) {
    // Git was killed at an unknown point, so the other side may already have changed. An abort by
    // the caller's signal is passed on as it is.
    throw error instanceof ExecError && error.code === 'timeout' ? new RemoteError('uncertain', { cause: error }) : error
  } finally {
    // The program on the other side reads its configuration from this folder, so it may go only
    // after Git has ended.
    await common?.remove()
  }
}

/** The order counts: what is nearer to the cause comes first. */
const REASONS: readonly (readonly [RegExp, RemoteFailure])[] = [
  [/\[rejected\].*(?:non-fast-forward|fetch first|stale info)/, 'diverged'],
  [/\[(?:remote )?rejected\]|pre-receive hook declined/, 'rejected'],
  [/Authentication failed|could not read (?:Username|Password)|Permission denied|Host key verification failed|error: 40[13]|Access denied/i, 'auth'],
  [/transport '.*' not allowed|is not a git command|Unable to find remote helper/, 'unsupported'],
  [/couldn't find remote ref|does not appear to be a git repository|[Rr]epository .*not (?:found|exported)|error: 404|No such remote|does not exist/, 'unavailable'],
  [/Could not resolve host|Name or service not known|Connection (?:refused|timed out)|No route to host|Network is unreachable|unable to connect|Failed to connect/i, 'network'],
]

function reasonOf(text: string, isPush: boolean): RemoteFailure {
  // "[rejected] (fetch first)" fits the first two patterns; the first match wins and gives
  // "diverged".
  const known = REASONS.find(([pattern]) => pattern.test(text))?.[1]
  if (known) return known
  // A connection that breaks while it pushes may have done so after the last step.
  return isPush && /hung up unexpectedly|unexpected disconnect|early EOF|Connection reset|RPC failed/i.test(text) ? 'uncertain' : 'network'
}

/** Where Git would find a repository at this address. */
async function localRepository(url: string, from: string): Promise<Repository | undefined> {
  const folder = url.startsWith('file://') ? fileURLToPath(url) : resolve(from, url)
  // For `/srv/a` these are `/srv/a/.git`, `/srv/a`, `/srv/a.git/.git` and `/srv/a.git`; the first
  // that holds a `HEAD` is taken.
  for (const gitFolder of [join(folder, '.git'), folder, join(`${folder}.git`, '.git'), `${folder}.git`]) {
    if (await unlessMissing(stat(join(gitFolder, 'HEAD')).catch(withoutFolder))) return { folder, gitFolder, commonFolder: gitFolder }
  }
  return undefined
}

/** A file where a folder is looked for is none. */
function withoutFolder(error: unknown): undefined {
  // Other errors, such as a missing permission, are thrown, so that they don't pass for a
  // repository that isn't there.
  if (error instanceof Error && 'code' in error && ['ENOENT', 'ENOTDIR'].includes(String(error.code))) return undefined
  throw error
}
