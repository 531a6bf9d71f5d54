import { isGenerated } from '#contract/changes/generated.ts'
import { type ChangeFile, changedPath, type ChangeStatus } from '#contract/changes/status.ts'
import { type GitOptions, readGit } from '#platform/git/git.ts'
import type { GitFile } from '#platform/git/status.ts'

export type ChangedFile = Pick<ChangeFile, 'path' | 'status'>

/** What isn't committed, by path from the folder on. */
export function uncommittedFiles(files: readonly GitFile[], subdirectory: string | undefined): ChangedFile[] {
  const above = subdirectory === undefined ? '' : `${subdirectory}/`
  const found = new Map<string, ChangeStatus>()
  for (const file of files) {
    const status = statusOf(file)
    const path = file.path.slice(above.length)
    // A path that ends so is a repository of its own.
    if (!status || path.endsWith('/') || !file.path.startsWith(above) || !changedPath.safeParse(path).success) continue
    // Git no longer follows a file that is still there, and names it twice.
    found.set(path, found.has(path) ? 'modified' : status)
  }
  return sorted(found)
}

function statusOf({ state, index, workTree }: GitFile): ChangeStatus | undefined {
  if (state === 'conflict') return 'conflicted'
  if (state === 'untracked') return 'untracked'
  if (state === 'ignored' || (index === 'A' && workTree === 'D')) return undefined
  if (index === 'A') return 'added'
  if (index === 'D' || workTree === 'D') return 'deleted'
  return index === 'T' || workTree === 'T' ? 'typechange' : 'modified'
}

const KINDS: Readonly<Record<string, ChangeStatus>> = { A: 'added', D: 'deleted', M: 'modified', T: 'typechange' }

/** What a commit changed, against its first parent, with its lines. */
export async function committedFiles(commit: string, options: GitOptions): Promise<ChangeFile[]> {
  const text = await readGit(
    ['show', '--format=', '--diff-merges=first-parent', '--raw', '--numstat', '-z', '--no-renames', '--relative', commit, '--', '.'],
    { ...options, maxBytes: 64 * 1024 * 1024 },
  )
  const counts = countsIn(text)
  const files = new Map(Array.from(text.matchAll(/:\d+ \d+ \S+ \S+ ([A-Z])\d*\0([^\0]+)\0/g), ([, kind = '', path = '']) => [path, KINDS[kind] ?? 'modified']))
  return sorted(files).filter(({ path }) => changedPath.safeParse(path).success).map((file) => ({ ...file, ...(counts.get(file.path) ?? unknownLines), generated: isGenerated(file.path) }))
}

export type Lines = Pick<ChangeFile, 'added' | 'removed' | 'binary'>

export const unknownLines: Lines = { added: null, removed: null, binary: false }

/** As Git counts them, by path; binary files have no numbers. */
export const countsIn = (text: string): Map<string, Lines> => new Map(
  Array.from(text.matchAll(/(?<![^\0])(\d+|-)\t(\d+|-)\t([^\0]+)\0/g), ([, added = '', removed = '', path = '']) => [
    path, added === '-' ? { ...unknownLines, binary: true } : { added: Number(added), removed: Number(removed), binary: false },
  ]),
)

const sorted = (files: ReadonlyMap<string, ChangeStatus>): ChangedFile[] =>
  Array.from(files, ([path, status]) => ({ path, status })).sort((a, b) => (a.path < b.path ? -1 : 1))
