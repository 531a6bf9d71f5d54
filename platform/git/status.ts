import { ExecError } from '../base/execError.ts'
import { git, type GitOptions } from './git.ts'

export interface GitStatus {
  /** Nothing before the first commit. */
  readonly head: string | undefined
  /** Nothing when no branch is checked out. */
  readonly branch: string | undefined
  readonly upstream: { readonly name: string; readonly ahead: number; readonly behind: number } | undefined
  readonly files: readonly GitFile[]
  /** There are more files than are read. */
  readonly isCutOff?: true
}

/** One letter each, as Git has them: "M" modified, "A" added, "D" deleted, "R" renamed, "C" copied, "T" another type, "." unchanged. */
export interface GitFile {
  readonly path: string
  readonly state: 'changed' | 'conflict' | 'untracked' | 'ignored'
  readonly index: string
  readonly workTree: string
  /** Where a renamed or copied file comes from. */
  readonly from?: string
  readonly isSubmodule: boolean
}

export async function gitStatus(options: GitOptions): Promise<GitStatus> {
  const args = ['status', '--porcelain=v2', '-z', '--branch', '--untracked-files=all', '--ignore-submodules=dirty', '--no-renames']
  const { exitCode, stdout, stderr, truncated } = await git(args, options)
  // The last entry may be half of one.
  if (truncated) return { ...parseStatus(stdout.slice(0, stdout.lastIndexOf('\0') + 1)), isCutOff: true }
  if (exitCode !== 0) throw new ExecError('command_failed', undefined, { cause: new Error(stderr.trim()) })
  return parseStatus(stdout)
}

export function parseStatus(text: string): GitStatus {
  const headers = new Map<string, string>()
  const files: GitFile[] = []
  const entries = text.split('\0').values()
  for (const entry of entries) {
    const [kind, states = '', submodule = ''] = entry.split(' ', 3)
    const [index = '.', workTree = '.'] = states
    const changed = { index, workTree, isSubmodule: submodule.startsWith('S') }
    if (kind === '#') headers.set(states, entry.slice(`# ${states} `.length))
    else if (kind === '1') files.push({ path: field(entry, 8), state: 'changed', ...changed })
    // The entry after it is the path from before.
    else if (kind === '2') files.push({ path: field(entry, 9), state: 'changed', from: entries.next().value ?? '', ...changed })
    else if (kind === 'u') files.push({ path: field(entry, 10), state: 'conflict', ...changed })
    else if (kind === '?' || kind === '!') {
      files.push({ path: field(entry, 1), state: kind === '?' ? 'untracked' : 'ignored', index: '.', workTree: '.', isSubmodule: false })
    }
  }
  const [head, branch, name] = ['branch.oid', 'branch.head', 'branch.upstream'].map((header) => headers.get(header))
  const [, ahead, behind] = /^\+(\d+) -(\d+)$/.exec(headers.get('branch.ab') ?? '') ?? []
  return {
    head: head === '(initial)' ? undefined : head,
    branch: branch === '(detached)' ? undefined : branch,
    upstream: name === undefined ? undefined : { name, ahead: Number(ahead ?? 0), behind: Number(behind ?? 0) },
    files,
  }
}

/** All that follows a number of blanks; a path may hold more of them. */
function field(entry: string, blanks: number): string {
  let start = 0
  for (let count = 0; count < blanks; count++) start = entry.indexOf(' ', start) + 1
  return entry.slice(start)
}
