/*
 * Reads identity, upstream, commits and refs from a repository by running Git and parsing its text
 * output. The formats put NUL between fields, which names and subjects cannot contain, so values
 * with spaces or punctuation split correctly. Commits and refs are read in pages, each continuing
 * after a commit or a full ref name that the caller passes back.
 */
import type { ChangeCommit, GitRef } from '#contract/changes/historyMethods.ts'
import { type GitIdentity, GitIdentitySchema } from '#contract/changes/status.ts'
import { git, type GitOptions, readGit } from '#platform/git/git.ts'

const MAX_REFS = 50

/** Whom Git would name as the author of a commit, by its configuration alone. */
export async function readIdentity(options: GitOptions): Promise<GitIdentity | undefined> {
  const { stdout } = await git(['config', '--null', '--get-regexp', String.raw`^(user|author)\.(name|email)$`], options)
  // With `--null` each entry is the key, a line feed, the value and a NUL. A key set several times
  // keeps its last value, as in Git, where the repository's own setting comes after the global
  // one.
  const values = new Map(Array.from(stdout.matchAll(/([^\0\n]+)\n([^\0]*)\0/g), ([, key = '', value = '']) => [key, value]))
  const named = (part: string): string | undefined => values.get(`author.${part}`) ?? values.get(`user.${part}`)
  return GitIdentitySchema.safeParse({ name: named('name'), email: named('email') }).data
}

export async function readUpstream(branch: string, options: GitOptions): Promise<{ remote: string; branch: string } | undefined> {
  const { stdout } = await git(['for-each-ref', '--format=%(refname)%00%(upstream:remotename)%00%(upstream:remoteref)', `refs/heads/${branch}`], options)
  // The pattern can also match refs below that name, hence the exact comparison. An upstream
  // outside `refs/heads/` counts as none.
  const [, remote = '', ref = ''] = stdout.split('\n').map((line) => line.split('\0')).find(([name]) => name === `refs/heads/${branch}`) ?? []
  // "." is this repository itself.
  return remote && remote !== '.' && ref.startsWith('refs/heads/') ? { remote, branch: ref.slice('refs/heads/'.length) } : undefined
}

/** Newest first; one more than the limit tells that others follow. */
export async function readCommits(options: GitOptions, { before, limit, isPart }: { before: string | undefined; limit: number; isPart: boolean }): Promise<ChangeCommit[]> {
  // The \x01 opens each commit, and the NUL after the subject sets off the raw file lines that
  // follow as the sixth part.
  const format = '--format=%x01%H%x00%an%x00%ae%x00%at%x00%s%x00'
  // `before` is itself left out: it is the last commit the caller already has.
  const from = before === undefined ? ['HEAD'] : ['--skip=1', before]
  const line = ['log', `--max-count=${limit + 1}`, format, ...from]
  const place = isPart ? ['--', '.'] : []
  // Without the first-parent option a merge would list no files here.
  const named = await git([...line.slice(0, 1), '--raw', '--no-renames', '--diff-merges=first-parent', ...line.slice(1), ...place], options)
  // Of a commit with very many files nobody counts them.
  const text = named.truncated || named.exitCode !== 0 ? await readGit([...line, ...place], options) : named.stdout
  return text.split('\u0001').slice(1).map((entry) => {
    const [oid = '', author = '', email = '', seconds = '', subject = '', files = ''] = entry.split('\0')
    return {
      oid, author, email, subject,
      time: new Date(Number(seconds) * 1000).toISOString(),
      files: named.truncated ? null : (files.match(/^:/gm) ?? []).length,
    }
  })
}

/** One page, by name. `next` is the last whole name when others follow. */
export async function readRefs(options: GitOptions, { kind, after = '', current }: { kind: 'branch' | 'tag'; after: string | undefined; current: string | undefined }): Promise<{ refs: GitRef[]; next: string | null }> {
  const folder = kind === 'branch' ? 'refs/heads/' : 'refs/tags/'
  const text = await readGit(['for-each-ref', '--format=%(refname)%00%(objectname)%00%(*objectname)%00%(worktreepath)', folder], options)
  // Comparing names instead of counting positions keeps the paging steady when the ref in `after`
  // has been deleted meanwhile.
  const all = text.split('\n').filter(Boolean).map((line) => line.split('\0')).filter(([name = '']) => name > after && name.length <= 1000)
  const page = all.slice(0, MAX_REFS)
  const refs = page.map(([name = '', oid = '', commit, path]) => {
    const short = name.slice(folder.length)
    // An annotated tag has its own object, so the commit it points to is preferred; for branches
    // and lightweight tags that field is empty and `oid` stands.
    return { name: short, oid: commit || oid, occupied: Boolean(path) && short !== current }
  })
  // With 51 refs left, the page holds 50 and `next` is the 50th's full name; with exactly 50 it is
  // null.
  return { refs, next: all.length > page.length ? page.at(-1)?.[0] ?? null : null }
}
