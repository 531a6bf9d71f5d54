/*
 * Answers questions about the history, refs and remotes of a Git checkout, and hands changes to
 * them to the write service. Each reading method opens the repository of its target first and lets
 * the signal of the caller stop the Git commands. Failures of most reads become a refusal with a
 * fixed code. A checkout that cannot be written to can still be read: the answers for refs and
 * remotes merely say so.
 */
import { readHead } from '#platform/git/head.ts'
import { readRemotes } from '#platform/git/remotes.ts'

import { gitIn, openRepository, whyReadOnly } from '../../services/changes/checkout.ts'
import { readCommits, readRefs, readUpstream } from '../../services/changes/history.ts'
import { services as changesOf } from '../../services/changes/index.ts'
import { orRefuse } from '../../services/changes/refuse.ts'
import { defineMethods } from '../handlers.ts'

/**
 * Serves as the page size when the caller names no limit; it does not lower a larger limit that
 * was asked for.
 */
const MAX_COMMITS = 50
/**
 * Further remotes are left out, and the answer does not say that there were more.
 */
const MAX_REMOTES = 50

export const methods = defineMethods((brain) => {
  const { writes } = changesOf(brain)
  return {
    'changes.log': async ({ before, limit = MAX_COMMITS, ...target }, { signal }) => {
      const checkout = await openRepository(brain, target)
      const options = gitIn(checkout, signal)
      const { commit } = await orRefuse('changes_ref_unavailable', readHead(options))
      // A new repository has no commit yet. That is an empty history and not an error, so it is
      // answered before Git is asked for a log.
      if (commit === undefined) return { commits: [], hasMore: false }
      const commits = await orRefuse('changes_ref_unavailable', readCommits(options, { before, limit, isPart: checkout.subdirectory !== undefined }))
      // Having more commits than the limit is the sign of a further page: with a limit of 50, a
      // 51st commit is cut off and sets hasMore.
      return { commits: commits.slice(0, limit), hasMore: commits.length > limit }
    },
    'changes.refs': async ({ kind, after, ...target }, { signal }) => {
      const checkout = await openRepository(brain, target)
      const options = gitIn(checkout, signal)
      // The reason for being read-only is not thrown, just turned into writable: false. The branch
      // is needed at once, since readRefs takes it as the current one.
      const [{ branch }, reason] = await Promise.all([orRefuse('changes_ref_unavailable', readHead(options)), whyReadOnly(checkout)])
      return { ...(await orRefuse('changes_ref_unavailable', readRefs(options, { kind, after, current: branch }))), writable: reason === null }
    },
    'changes.refWrite': async ({ action, name, head, branch, commit, ...target }) => {
      await writes.writeRef(target, { action, name, head, branch, commit })
      return { ok: true }
    },
    'changes.remotes': async (target, { signal }) => {
      const checkout = await openRepository(brain, target)
      const options = gitIn(checkout, signal)
      // Head and remotes share one refusal code, whichever of them fails. The check for writing
      // stands outside, so an error of its own is not given that code.
      const [[{ commit, branch }, remotes], reason] = await Promise.all([
        orRefuse('changes_remote_unavailable', Promise.all([readHead(options), readRemotes(options)])), whyReadOnly(checkout),
      ])
      // Has to wait for the branch name. With a detached head there is no branch, and so no
      // upstream to look for.
      const upstream = branch === undefined ? undefined : await readUpstream(branch, options)
      // Missing values are sent as null. Of the address of a remote only the host is passed on, as
      // the rest can hold a user name or password.
      return {
        head: commit ?? null, branch: branch ?? null, upstream: upstream ?? null, writable: reason === null,
        remotes: remotes.slice(0, MAX_REMOTES).map(({ name, fetch, push }) => ({
          name, fetchHost: fetch.host ?? null, pushHost: push.host ?? null, fetchSupported: fetch.isSupported, pushSupported: push.isSupported,
        })),
      }
    },
    'changes.sync': async ({ action, remote, remoteBranch, head, branch, ...target }) => {
      await writes.sync(target, { action, remote, remoteBranch, head, branch })
      return { ok: true }
    },
  }
})
