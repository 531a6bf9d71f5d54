import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { git, type GitOptions, readGit } from './git.ts'

export interface NewCommit {
  /** From the options' folder on, which is the top of the repository. */
  readonly paths: readonly string[]
  readonly message: string
  /** Nothing before the first commit. */
  readonly head: string | undefined
  readonly author: { readonly name: string; readonly email: string }
}

/**
 * Commits files as they lie in the folder, and nothing else: what is staged beside them stays so. Nothing comes back when
 * they are as they were. Cut off anywhere, it leaves the files at worst staged.
 */
export async function commitFiles({ paths, message, head, author }: NewCommit, options: GitOptions): Promise<string | undefined> {
  const folder = await mkdtemp(join(tmpdir(), 'vesk-index-'))
  try {
    const apart = { ...options, env: { ...options.env, GIT_INDEX_FILE: join(folder, 'index') } }
    await readGit(['read-tree', head ?? '--empty'], apart)
    await readGit(['update-index', '--add', '--remove', '--replace', '-z', '--stdin'], { ...apart, input: ended(paths) })
    const tree = (await readGit(['write-tree'], apart)).trim()
    const empty = head ?? (await readGit(['hash-object', '-t', 'tree', '--stdin'], { ...options, input: '' })).trim()
    const changes = await readGit(['diff-tree', '-r', '-z', '--raw', '--no-renames', empty, tree], { ...options, maxBytes: 64 * 1024 * 1024 })
    if (!changes) return undefined

    const by = { ...options, env: { ...options.env, ...namedBy(author) } }
    const parents = head === undefined ? [] : ['-p', head]
    const commit = (await readGit(['commit-tree', tree, ...parents, '-F', '-'], { ...by, input: `${message}\n` })).trim()
    await readGit(['update-index', '-z', '--index-info'], { ...options, input: ended(stagedAs(changes)) })
    const [title = ''] = message.split('\n', 1)
    await readGit(['update-ref', '-m', `commit: ${title}`, 'HEAD', commit, head ?? '0'.repeat(commit.length)], by)
    // Else every later look at the folder would read these files again.
    await git(['update-index', '-q', '--refresh'], options)
    return commit
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

/** What tells Git who writes a commit. */
export const namedBy = ({ name, email }: NewCommit['author']): Record<string, string> =>
  ({ GIT_AUTHOR_NAME: name, GIT_AUTHOR_EMAIL: email, GIT_COMMITTER_NAME: name, GIT_COMMITTER_EMAIL: email })

const ended = (entries: readonly string[]): string => entries.map((entry) => `${entry}\0`).join('')

/** The same files as lines for the index; one that is gone has the mode 0. */
const stagedAs = (changes: string): string[] =>
  Array.from(changes.matchAll(/:\d+ (\d+) [0-9a-f]+ ([0-9a-f]+) [A-Z]\d*\0([^\0]+)\0/g), ([, mode = '', object = '', path = '']) => `${mode} ${object}\t${path}`)
