/*
 * Answers what has changed in a checkout, either not yet committed or in one commit, one page of
 * files at a time. readStatus prepares an empty answer and lays over it what readRepository finds,
 * so a folder without a repository gives an answer of the same shape. Line counts of uncommitted
 * files come from the counter, which may still be at work when the answer leaves.
 */
import { isGenerated } from '#contract/changes/generated.ts'
import { type ChangeFile, type ChangeRoot, type ChangesGit, type ChangesStatus, MAX_CHANGED_FILES } from '#contract/changes/status.ts'
import { ExecError } from '#platform/base/execError.ts'
import { isGitThere } from '#platform/git/available.ts'
import { operationIn } from '#platform/git/head.ts'
import { gitStatus } from '#platform/git/status.ts'

import type { TargetRoot } from '../workplace/target.ts'
import { committedFiles, uncommittedFiles } from './changedFiles.ts'
import { type Checkout, gitIn, type RepositoryCheckout, whyReadOnly } from './checkout.ts'
import { readIdentity } from './history.ts'
import type { LineCounter } from './lineCounter.ts'

export interface StatusRequest {
  /** Else what isn't committed. */
  readonly commit?: string | undefined
  readonly cursor?: string | undefined
  readonly limit?: number | undefined
}

const rootOf = ({ id, name, path, role, kind }: TargetRoot): ChangeRoot => ({ id, name, path, role, ...(kind && { kind }) })

/** `told` is called when lines have been counted that the answer lacks. */
export async function readStatus(checkout: Checkout, request: StatusRequest, counter: LineCounter, told: () => void, signal: AbortSignal): Promise<ChangesStatus> {
  const roots = { root: rootOf(checkout.root), roots: checkout.roots.map(rootOf).slice(0, 251) }
  const nothing = { ...roots, author: null, files: [], total: 0, nextCursor: null, overflow: false, totals: null, statsPending: false }
  const { repository } = checkout
  // No repository was found, which also happens where Git itself is missing, so that is asked
  // before the reason is chosen.
  if (!repository) return { ...nothing, git: { state: 'none', reason: (await isGitThere()) ? 'not_repo' : 'git_unavailable' } }
  try {
    return { ...nothing, ...(await readRepository({ ...checkout, repository }, request, counter, told, signal)) }
  } catch (error) {
    // Git can turn out to be missing even with a repository at hand; pages then get an ordinary
    // answer instead of an error.
    if (error instanceof ExecError && error.code === 'git_unavailable') return { ...nothing, git: { state: 'none', reason: 'git_unavailable' } }
    throw error
  }
}

async function readRepository(checkout: RepositoryCheckout, { commit, cursor = '', limit = MAX_CHANGED_FILES }: StatusRequest, counter: LineCounter, told: () => void, signal: AbortSignal) {
  const options = gitIn(checkout, signal)
  const [status, operation, identity, readOnlyReason] = await Promise.all([
    gitStatus(options), operationIn(checkout.repository), readIdentity(options), whyReadOnly(checkout),
  ])
  const git: ChangesGit = {
    state: 'repo', branch: status.branch ?? null, head: status.head ?? null, operation: operation ?? null,
    writable: readOnlyReason === null, readOnlyReason, subdirectory: checkout.subdirectory ?? null,
    hooksSkipped: true, writesIsolated: process.platform !== 'win32',
    upstream: status.upstream ? { ahead: status.upstream.ahead, behind: status.upstream.behind } : null,
  }
  const author = identity ?? null
  // A list that was cut off would give wrong pages and sums, so files stays empty and totals null
  // from the caller's defaults. A single commit doesn't depend on this list and goes on.
  if (status.isCutOff && commit === undefined) return { git, author, overflow: true, total: status.files.length }

  let isPending = false
  let files: ChangeFile[]
  if (commit === undefined) {
    const changed = uncommittedFiles(status.files, checkout.subdirectory)
    const counted = await counter.count({ folder: checkout.root.path, head: status.head, files: changed }, told)
    isPending = counted.isPending
    // Counts belong to files by index, so both lists must keep their order. The nulls come first
    // in the spread and remain where no count has arrived.
    files = changed.map((file, index) => ({ ...file, added: null, removed: null, binary: false, ...counted.lines[index], generated: isGenerated(file.path) }))
  } else files = await committedFiles(commit, options)
  // The cursor is the last path already given. With a, b and c and a limit of 2, the first page is
  // a and b with nextCursor b; the second is c with nextCursor null.
  const following = files.filter(({ path }) => path > cursor)
  const page = following.slice(0, limit)
  // total and totals cover the whole list, not this page, and sums are held back while counts are
  // pending.
  return {
    git, author, files: page, total: files.length, nextCursor: following.length > page.length ? page.at(-1)?.path ?? null : null,
    totals: isPending ? null : { files: files.length, added: sum(files, 'added'), removed: sum(files, 'removed') },
    statsPending: isPending,
  }
}

/**
 * A file without a count adds 0.
 */
const sum = (files: readonly ChangeFile[], side: 'added' | 'removed'): number => files.reduce((all, file) => all + (file[side] ?? 0), 0)
