import { ExecError } from '../base/execError.ts'
import { git } from './git.ts'
import type { Repository } from './repository.ts'
import { runGit } from './runGit.ts'

/** Checks a commit out in a further folder, on a new branch if one is named. */
export async function addWorkTree(
  repository: Repository,
  folder: string,
  { commit, branch, signal }: { readonly commit: string; readonly branch?: string; readonly signal: AbortSignal },
): Promise<void> {
  // Only this step needs the repository itself. It starts no program as long as it writes no files.
  const kind = branch === undefined ? ['--detach'] : ['-b', branch]
  succeeded(await runGit(['worktree', 'add', '--quiet', '--no-checkout', ...kind, '--', folder, commit], { cwd: repository.folder, signal }))
  succeeded(await git(['reset', '--hard', '--quiet'], { cwd: folder, signal, timeoutMs: 300_000 }))
}

/** Removes the folder with everything in it; the branch stays. */
export async function removeWorkTree(repository: Repository, folder: string, signal: AbortSignal): Promise<void> {
  succeeded(await runGit(['worktree', 'remove', '--force', '--force', '--', folder], { cwd: repository.folder, signal }))
}

export interface WorkTree {
  readonly folder: string
  /** Nothing while no branch is checked out. */
  readonly branch: string | undefined
  /** Nothing before the first commit. */
  readonly head: string | undefined
  readonly isLocked: boolean
  /** Its folder is gone. */
  readonly isMissing: boolean
}

/** All that belong to the repository; the first is the one that was there first. */
export async function listWorkTrees(repository: Repository, signal: AbortSignal): Promise<WorkTree[]> {
  const output = await runGit(['worktree', 'list', '--porcelain'], { cwd: repository.folder, signal })
  succeeded(output)
  return output.stdout.split('\n\n').flatMap((entry) => {
    const fields = new Map(entry.split('\n').map((line) => [line.split(' ', 1)[0], line.slice(line.indexOf(' ') + 1)]))
    const folder = fields.get('worktree')
    if (folder === undefined || fields.has('bare')) return []
    const head = fields.get('HEAD')
    return [{
      folder, branch: fields.get('branch')?.replace(/^refs\/heads\//, ''), head: head === undefined || /^0+$/.test(head) ? undefined : head,
      isLocked: fields.has('locked'), isMissing: fields.has('prunable'),
    }]
  })
}

function succeeded({ exitCode, stderr }: { readonly exitCode: number | null; readonly stderr: string }): void {
  if (exitCode !== 0) throw new ExecError('command_failed', undefined, { cause: new Error(stderr.trim()) })
}
