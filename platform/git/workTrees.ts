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

function succeeded({ exitCode, stderr }: { readonly exitCode: number | null; readonly stderr: string }): void {
  if (exitCode !== 0) throw new ExecError('command_failed', undefined, { cause: new Error(stderr.trim()) })
}
