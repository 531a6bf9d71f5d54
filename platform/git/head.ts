/*
 * Tells where a repository stands. `readHead` asks Git for the current commit and branch, while
 * `operationIn` starts no process and looks for the marks that an unfinished merge or rebase
 * leaves in the Git folder.
 */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'

import { unlessMissing } from '../base/systemError.ts'
import { git, type GitOptions } from './git.ts'
import type { Repository } from './repository.ts'

export interface Head {
  /** Nothing before the first commit. */
  readonly commit: string | undefined
  /** Nothing when no branch is checked out. */
  readonly branch: string | undefined
}

export async function readHead(options: GitOptions): Promise<Head> {
  const [commit, branch] = await Promise.all([
    git(['rev-parse', '--verify', '--quiet', 'HEAD^{commit}'], options),
    git(['symbolic-ref', '--quiet', 'HEAD'], options),
  ])
  // Exit codes are not looked at: a command that finds nothing prints nothing, and the empty text
  // becomes undefined.
  return { commit: commit.stdout.trim() || undefined, branch: branch.stdout.trim().replace(/^refs\/heads\//, '') || undefined }
}

const OPERATIONS = [
  ['MERGE_HEAD', 'merge'], ['rebase-merge', 'rebase'], ['rebase-apply', 'rebase'], ['CHERRY_PICK_HEAD', 'cherry-pick'], ['REVERT_HEAD', 'revert'],
] as const

/** What was begun and waits for the person to finish it. */
export async function operationIn({ gitFolder }: Repository): Promise<(typeof OPERATIONS)[number][1] | undefined> {
  const found = await Promise.all(OPERATIONS.map(([name]) => unlessMissing(stat(join(gitFolder, name)))))
  // The order of the list decides: with `rebase-merge` and `CHERRY_PICK_HEAD` both present, the
  // answer is "rebase".
  return OPERATIONS.find((_, index) => found[index])?.[1]
}
