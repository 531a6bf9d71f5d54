/*
 * Carries out what people decide about a repository: discarding changes, committing, making or
 * switching refs, pushing and pulling. The public operations go through in, which opens the
 * checkout, waits for its turn in the repository's queue and opens the checkout again before the
 * work starts. Each operation then compares the present state with what the person saw and refuses
 * with a reason if they differ. Failures of Git become such reasons too, by way of orRefuse and
 * orTell.
 */
import type { GitIdentity } from '#contract/changes/status.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { createSerialQueue, type SerialQueue } from '#platform/base/serialQueue.ts'
import { sleep } from '#platform/base/wait.ts'
import { changeFile } from '#platform/files/changeFile.ts'
import { takeBack } from '#platform/files/takeBack.ts'
import { decodeText, encodeText } from '#platform/files/textFormat.ts'
import { commitFiles } from '#platform/git/commitFiles.ts'
import { git, type GitOptions, readGit, type Repository, setConfiguration } from '#platform/git/git.ts'
import { readHead } from '#platform/git/head.ts'
import { fetchFrom, pushTo, readRemotes, type RemoteFailure, RemoteError } from '#platform/git/remotes.ts'
import { gitStatus } from '#platform/git/status.ts'

import type { Brain } from '../../brain.ts'
import { unfinishedNotes } from '../checkpoints/unfinishedNotes.ts'
import { uncommittedFiles } from './changedFiles.ts'
import { openWritable, type RepositoryCheckout } from './checkout.ts'
import { type GitVersions, pathIn } from './gitVersions.ts'
import { readIdentity, readUpstream } from './history.ts'
import { orRefuse, refuse } from './refuse.ts'

/** Less than the pages wait, so that they hear what became of it. */
const WRITE_MS = 180_000
/** How long the brain's stop waits for a write that is under way. */
const STOP_MS = 5000

/** What the person saw when they decided. */
interface Seen {
  readonly head: string
  /**
   * Null when no branch is checked out; unchanged turns a missing branch into null before it
   * compares.
   */
  readonly branch: string | null
}

/**
 * What people change in a folder and its history. A write goes on when nobody waits for it any longer, as half of one is
 * worse than all of it; in one repository they follow one another.
 */
export class Writes {
  readonly #brain: Brain
  readonly #versions: GitVersions
  /**
   * By the repository's common folder, which its work trees share, so writes from two work trees
   * also wait for each other.
   */
  readonly #queues = new Map<string, SerialQueue>()
  /**
   * Aborted only by the brain's stop. Its signal goes to the Git calls in place of one from
   * whoever asked.
   */
  readonly #ending = new AbortController()

  constructor(brain: Brain, versions: GitVersions) {
    this.#brain = brain
    this.#versions = versions
    brain.onStop(async () => {
      const timeout = new AbortController()
      // An empty job at the end of each queue finishes once all the work before it has. Whichever
      // comes first, that or STOP_MS, ends the wait; only then is the remaining work aborted.
      await Promise.race([Promise.all(Array.from(this.#queues.values(), (queue) => queue(async () => {}))), sleep(STOP_MS, timeout.signal).catch(() => {})])
      timeout.abort()
      this.#ending.abort()
    })
  }

  /** Does something in a repository that nobody works in. */
  async in<Result>(target: ChangesTarget, work: (checkout: RepositoryCheckout, options: GitOptions) => Promise<Result>): Promise<Result> {
    // Opened before queueing to learn which queue to join, and so that a folder that can't be
    // written is refused without a wait.
    const { repository } = await openWritable(this.#brain, target)
    return this.alone(repository, async (options) => {
      // What held while it waited may no longer do so.
      const checkout = await openWritable(this.#brain, target)
      // A more exact reason given by the work itself is an RpcError and passes through; only a
      // bare ExecError becomes 'changes_write_failed'.
      return orRefuse('changes_write_failed', work(checkout, { ...options, cwd: checkout.root.path }))
    })
  }

  /** Does something once nothing else is being written in the repository or any of its work trees. */
  alone<Result>({ folder, commonFolder }: Repository, work: (options: GitOptions) => Promise<Result>): Promise<Result> {
    const queue = this.#queues.get(commonFolder) ?? createSerialQueue()
    this.#queues.set(commonFolder, queue)
    return queue(() => work({ cwd: folder, signal: this.#ending.signal, timeoutMs: WRITE_MS }))
  }

  async discard(target: ChangesTarget, path: string, hunk: { readonly index: number; readonly digest: string } | undefined): Promise<void> {
    await this.in(target, async (checkout, options) => {
      // Read again inside the queue, since an earlier write may have taken this very change away.
      const file = uncommittedFiles((await gitStatus(options)).files, undefined).find((each) => each.path === path)
      if (!file) return refuse('changes_stale')
      if (hunk) return this.#discardHunk(checkout, path, hunk, options)
      // Exit code 0 means that HEAD has the path, which decides between bringing the file back and
      // removing it.
      const { exitCode } = await git(['cat-file', '-e', `HEAD:${path}`], options)
      // Naming HEAD resets both the index and the file, so staged changes go too. With :(literal),
      // a name such as a*.txt matches only itself and not ab.txt.
      if (exitCode === 0) await readGit(['checkout', '--quiet', 'HEAD', '--', `:(literal)${path}`], options)
      else {
        // Nothing of it was ever committed.
        await readGit(['update-index', '--force-remove', '-z', '--stdin'], { ...options, input: `${path}\0` })
        await changeFile(pathIn(checkout.root.path, path), { make: () => undefined, notes: unfinishedNotes(this.#brain.dataDir), signal: options.signal })
      }
    })
  }

  async #discardHunk(checkout: RepositoryCheckout, path: string, { index, digest }: { readonly index: number; readonly digest: string }, options: GitOptions): Promise<void> {
    const diff = await this.#versions.diff(checkout, { path, commit: undefined }, options.signal)
    const hunk = diff.hunks[index]
    // An index alone could point at another hunk after an edit, so the digest must match as well.
    // An index past the end gives undefined and is refused the same way.
    if (hunk?.digest !== digest) return refuse(diff.binary || diff.tooLarge ? 'changes_hunk_unsupported' : 'changes_stale')
    const [before, after] = await Promise.all((['before', 'after'] as const).map((side) => this.#versions.read(checkout, { path, commit: undefined }, side, options.signal)))
    const decoded = after?.bytes && decodeText(after.bytes)
    // A file that came or went as a whole has no other part that could stay.
    if (!before || !after?.bytes || !decoded) return refuse('changes_hunk_unsupported')
    // Encoded in the format it was decoded from, so the lines that stay keep their bytes.
    const bytes = encodeText(takeBack(decoded.text, hunk), decoded.format)
    // Compares what is on disk at the moment of writing with what the hunk was taken from. An edit
    // saved in between leads to a refusal instead of being overwritten.
    const make = (present: { readonly bytes: Buffer | undefined } | undefined): Buffer => (present?.bytes?.equals(after.bytes ?? bytes) ? bytes : refuse('changes_stale'))
    await changeFile(pathIn(checkout.root.path, path), { make, notes: unfinishedNotes(this.#brain.dataDir), signal: options.signal })
    // With the last change gone, nothing of it is to stay staged.
    if (before.bytes?.equals(bytes)) await readGit(['reset', '--quiet', '--', `:(literal)${path}`], options)
  }

  async commit(target: ChangesTarget, { paths, message, author }: { paths: readonly string[]; message: string; author?: GitIdentity | undefined }): Promise<string> {
    return this.in(target, async (_, options) => {
      const [{ files, head }, known] = await Promise.all([gitStatus(options), readIdentity(options)])
      // The identity that the repository already has wins over the one sent along; that one only
      // fills a gap.
      const identity = known ?? author ?? refuse('changes_author_missing')
      // Conflicted files are left out, so asking to commit one is refused like a path that no
      // longer has changes.
      const changed = new Set(uncommittedFiles(files, undefined).flatMap(({ path, status }) => (status === 'conflicted' ? [] : [path])))
      if (paths.some((path) => !changed.has(path))) refuse('changes_stale')
      // The head read together with the status goes along, and a commit that gives nothing back is
      // told as stale.
      return (await commitFiles({ paths, message, head, author: identity }, options)) ?? refuse('changes_stale')
    })
  }

  async writeRef(target: ChangesTarget, { action, name, commit, ...seen }: Seen & { action: 'createBranch' | 'switchBranch' | 'createTag'; name: string; commit: string }): Promise<void> {
    await this.in(target, async (_, options) => {
      await unchanged(seen, options)
      // The full name keeps kinds apart: a tag v1 is refs/tags/v1 and a branch v1 is
      // refs/heads/v1.
      const ref = `refs/${action === 'createTag' ? 'tags' : 'heads'}/${name}`
      const present = await git(['rev-parse', '--verify', '--quiet', ref], options)
      if (action === 'switchBranch') {
        if (present.exitCode !== 0) refuse('changes_ref_unavailable')
        // The branch must still point at the commit the person was shown; rev-parse ends its
        // output with a newline, hence the trim.
        if (present.stdout.trim() !== commit) refuse('changes_stale')
        const { files } = await gitStatus(options)
        // Untracked files don't stand in the way by themselves. If the other branch has a file of
        // the same name, Git refuses below, and that is told as dirty too.
        if (files.some(({ state }) => state !== 'untracked')) refuse('changes_ref_dirty')
        // With --no-guess, Git doesn't create a local branch from a remote one of that name.
        const { exitCode, stderr } = await git(['switch', '--quiet', '--no-guess', name], options)
        if (exitCode !== 0) refuse(/would be overwritten/.test(stderr) ? 'changes_ref_dirty' : 'changes_ref_unavailable', new Error(stderr.trim()))
        return
      }
      if (present.exitCode === 0) refuse('changes_ref_exists')
      // The suffix ^{commit} makes this fail for an object that isn't a commit, such as a tree.
      const found = await git(['cat-file', '-e', `${commit}^{commit}`], options)
      if (found.exitCode !== 0) refuse('changes_ref_unavailable')
      // Zeros as the old value tell Git that the ref must not exist yet, so one made since the
      // check above isn't overwritten. Their number follows the length of the commit's id.
      await orRefuse('changes_ref_unavailable', readGit(['update-ref', '-m', 'branch: created', ref, commit, '0'.repeat(commit.length)], options))
    })
  }

  async sync(target: ChangesTarget, { action, remote: name, remoteBranch, ...seen }: Seen & { branch: string; action: 'push' | 'pull'; remote: string; remoteBranch: string }): Promise<void> {
    await this.in(target, async ({ repository }, options) => {
      await unchanged(seen, options)
      const ref = `refs/heads/${remoteBranch}`
      if ((await git(['check-ref-format', ref], options)).exitCode !== 0) refuse('changes_remote_unavailable')
      if (uncommittedFiles((await gitStatus(options)).files, undefined).length > 0) refuse('changes_remote_dirty')
      const [remotes, upstream] = await Promise.all([readRemotes(options), readUpstream(seen.branch, options)])
      const remote = remotes.find((each) => each.name === name) ?? refuse('changes_remote_unavailable')
      if (!(action === 'push' ? remote.push : remote.fetch).isSupported) refuse('changes_remote_unsupported')
      const there = { ...options, repository }
      if (action === 'push') {
        // Pushes the commit that was seen and not the branch by name, so a commit made meanwhile
        // doesn't slip along.
        await orTell(pushTo(remote, `${seen.head}:${ref}`, there))
        // An upstream that is already set stays, even when this push went elsewhere.
        if (upstream) return
        // The next pull knows where to take from.
        await setConfiguration(repository, `branch.${seen.branch}.remote`, name, options.signal)
        await setConfiguration(repository, `branch.${seen.branch}.merge`, ref, options.signal)
        return
      }
      // A pull takes only from the branch's own upstream, so another remote or branch is refused
      // before anything is fetched.
      if (upstream?.remote !== name || upstream.branch !== remoteBranch) refuse('changes_remote_no_upstream')
      const tracking = `refs/remotes/${name}/${remoteBranch}`
      // The plus lets the tracking ref follow a remote branch whose history was rewritten. The
      // local branch moves only in the merge below.
      await orTell(fetchFrom(remote, `+${ref}:${tracking}`, there))
      // With --ff-only, Git makes no merge commit and fails when both sides have commits of their
      // own.
      const { exitCode, stderr } = await git(['merge', '--quiet', '--ff-only', tracking], options)
      if (exitCode !== 0) refuse(/would be overwritten/.test(stderr) ? 'changes_remote_dirty' : 'changes_remote_diverged', new Error(stderr.trim()))
    })
  }
}

async function unchanged({ head, branch }: Seen, options: GitOptions): Promise<void> {
  const now = await readHead(options)
  if (now.commit !== head || (now.branch ?? null) !== branch) refuse('changes_stale')
}

/** Pages read a time-out as what it is: nobody knows whether it took place. */
async function orTell(work: Promise<void>): Promise<void> {
  try {
    await work
  } catch (error) {
    if (!(error instanceof RemoteError)) throw error
    const { reason } = error
    if (reason === 'uncertain') throw new RpcError(RpcErrorCodes.timeout, 'changes_remote_uncertain')
    // The reason becomes the end of the message: 'auth' would give 'changes_remote_auth'. The
    // types require a Refusal for each reason, so a new one without its message doesn't compile.
    refuse(`changes_remote_${reason satisfies Exclude<RemoteFailure, 'uncertain'>}`, error)
  }
}
