/*
 * Works out which files of a folder were changed, a hash of their present content, and a patch to
 * read. The scope decides the source: for a turn it is the file changes recorded for the latest
 * run, otherwise git's status and diff. Either way the paths pass through the same checks, end up
 * relative to the folder, and those outside it are dropped. Comparing the hashes of two snapshots
 * tells whether anything changed in between.
 */
import { createHash } from 'node:crypto'
import { join, relative, sep } from 'node:path'

import type { ReviewScope } from '#contract/changes/review.ts'
import { changedPath } from '#contract/changes/status.ts'
import { isInside } from '#platform/base/isInside.ts'
import { findRepository, git, readGit } from '#platform/git/git.ts'
import { gitStatus } from '#platform/git/status.ts'

import type { Brain } from '../../brain.ts'
import { workingFile } from '../changes/gitVersions.ts'
import { services as checkpointsOf } from '../checkpoints/index.ts'
import { hasEffect } from '../checkpoints/turns.ts'

/**
 * Files beyond this number are neither listed nor hashed, and the snapshot then says that it is
 * incomplete.
 */
const MAX_FILES = 500
/** More than a model reads with care. */
const MAX_PATCH = 120_000

/** Whose changes in which folder. */
export interface ReviewedFolder {
  /**
   * With a groupId the latest run is looked up by Bot and group, and the conversation plays no
   * part.
   */
  readonly botId: string
  readonly conversationId: string
  readonly groupId?: string | undefined
  /** Real, with all links resolved. */
  readonly root: string
  /** Of a working copy, the commit that it began with: what it committed since counts as well. */
  readonly since?: string | undefined
}

export interface Snapshot {
  /** Below the folder, with "/" between their parts. */
  readonly paths: readonly string[]
  /** Changes with any of the files, and with which they are. */
  readonly hash: string
  readonly isComplete: boolean
}

/** The changed files as they are now; nothing when no file is changed, or nobody can tell. */
export async function takeSnapshot(brain: Brain, folder: ReviewedFolder, scope: ReviewScope, signal: AbortSignal): Promise<Snapshot | undefined> {
  const all = scope === 'turn' ? latestTurn(brain, folder)?.paths ?? [] : (await changedSince(folder, signal)).map(({ path }) => path)
  if (all.length === 0) return undefined
  const paths = all.slice(0, MAX_FILES)
  const whole = createHash('sha256')
  for (const path of paths) {
    signal.throwIfAborted()
    // Where no bytes can be had, the size stands in for the content, or null if there is no size
    // either.
    const { bytes, size = null } = (await workingFile(join(folder.root, path))) ?? {}
    // Path and digest go in as one JSON pair, so the end of one entry can't be mistaken for the
    // start of the next.
    whole.update(JSON.stringify([path, bytes ? createHash('sha256').update(bytes).digest('hex') : size]))
  }
  return { paths, hash: whole.digest('hex'), isComplete: all.length === paths.length }
}

/** What was changed in these files, as a patch. */
export async function patchOf(brain: Brain, folder: ReviewedFolder, scope: ReviewScope, signal: AbortSignal): Promise<{ text: string; isComplete: boolean }> {
  const text = scope === 'turn' ? await patchOfTurn(brain, folder, signal) : await patchOfWorkTree(folder, signal)
  // Whether the patch is complete is judged by the uncut text: exactly 120,000 characters still
  // count as complete, one more doesn't.
  return { text: brain.store.redact(text.slice(0, MAX_PATCH)), isComplete: text.length <= MAX_PATCH }
}

function latestTurn({ store }: Brain, { root, botId, conversationId, groupId }: ReviewedFolder): { runId: string; paths: string[] } | undefined {
  const runId = store.runFileChanges.latestRun(groupId === undefined ? { botId, conversationId } : { botId, groupId })
  // Files on which the run had no effect in the end are left out. A run that changed only files
  // outside the folder gives an empty list, not undefined.
  return runId === undefined ? undefined : { runId, paths: below(root, store.runFileChanges.summarize(runId).filter(hasEffect).map(({ path }) => path)) }
}

/**
 * Outside a repository the list is empty. Paths from git's status are joined to the repository's
 * folder, since root may lie deeper: with the repository /r and the root /r/app, app/a.js becomes
 * a.js and lib/b.js is dropped.
 */
async function uncommitted(root: string, signal: AbortSignal): Promise<{ path: string; isNew: boolean }[]> {
  const repository = await findRepository(root)
  if (!repository) return []
  const { files } = await gitStatus({ cwd: root, signal })
  // A path that ends so is a repository of its own.
  return files.filter(({ path, state, isSubmodule }) => state !== 'ignored' && !isSubmodule && !path.endsWith('/')).flatMap(({ path, state }) =>
    below(root, [join(repository.folder, path)]).map((found) => ({ path: found, isNew: state === 'untracked' })))
}

async function changedSince({ root, since }: ReviewedFolder, signal: AbortSignal): Promise<{ path: string; isNew: boolean }[]> {
  const files = await uncommitted(root, signal)
  if (since === undefined) return files
  // Compares two commits, so a file that was changed and changed back in between doesn't appear.
  // Names are separated by NUL, which no path can contain, and without rename detection a moved
  // file is listed under its old and its new path.
  const committed = (await readGit(['diff', '--name-only', '-z', '--no-renames', '--relative', since, 'HEAD', '--', '.'], { cwd: root, signal })).split('\0').filter((path) => changedPath.safeParse(path).success)
  const known = new Set(files.map(({ path }) => path))
  // A file that is both committed and changed again is listed once, with what the status said of
  // it.
  return [...files, ...committed.filter((path) => !known.has(path)).map((path) => ({ path, isNew: false }))]
}

const below = (root: string, paths: readonly string[]): string[] =>
  paths.filter((path) => isInside(root, path)).map((path) => relative(root, path).replaceAll(sep, '/')).filter((path) => changedPath.safeParse(path).success).sort()

async function patchOfTurn(brain: Brain, folder: ReviewedFolder, signal: AbortSignal): Promise<string> {
  const turn = latestTurn(brain, folder)
  let text = ''
  for (const path of turn?.paths ?? []) {
    // Stops after the file that crosses the limit. The text is then longer than MAX_PATCH, which
    // is how patchOf sees that something is missing.
    if (!turn || text.length > MAX_PATCH) break
    const { binary, hunks } = await checkpointsOf(brain).turns.diff(turn.runId, join(folder.root, path), signal)
    // A file without hunks still gets an entry, with a note that sends the reader to the file.
    const body = binary ? '[Not a text]' : hunks.map(({ header, lines }) => [header, ...lines].join('\n')).join('\n') || '[See the file itself]'
    text += `--- ${path}\n${body}\n\n`
  }
  return text
}

async function patchOfWorkTree({ root, since = 'HEAD' }: ReviewedFolder, signal: AbortSignal): Promise<string> {
  const files = await uncommitted(root, signal)
  // A character takes at most four bytes in UTF-8, so 480,000 bytes have room for the 120,000
  // characters that are kept.
  const { stdout } = await git(['diff', '--relative', since, '--', '.'], { cwd: root, signal, maxBytes: MAX_PATCH * 4 })
  let text = stdout
  // git diff says nothing about untracked files, so their whole content is added here.
  for (const { path } of files.filter(({ isNew }) => isNew)) {
    if (text.length > MAX_PATCH) break
    const content = (await workingFile(join(root, path)))?.bytes?.toString('utf8')
    // A NUL marks content that isn't text. Otherwise a plus is put before each line, so that
    // "a\n1/0" reads "+a\n+1/0", like added lines in a diff.
    text += `--- ${path} (new)\n${content === undefined || content.includes('\0') ? '[Not a text]' : content.replace(/^/gm, '+')}\n\n`
  }
  return text
}
