/*
 * Keeps the pending and undoable proposals of one Bot up to date and sends the person's answers. A
 * change event leads to a delayed refresh, which reads the profile and has #judge decide which
 * notices are too old to show. Answers go through #answer, one at a time, and end with another
 * refresh. Dismissed keys live both in the state and in local storage, and #keep writes them to
 * both.
 */
import type { MemoryProposal } from '#contract/memory/proposal.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { type BrainPeer, isDisconnected } from '../../base/rpc.ts'
import { Store } from '../../base/stores/store.ts'
import { memoryAnswerError } from '../memoryErrorKey.ts'
import { noticeKey, readDismissed, writeDismissed } from './dismissedNotices.ts'

/** How long a notice stays that needs no answer. */
export const AUTO_NOTICE_MS = 12_000
const COALESCE_MS = 250

interface State {
  pending: readonly MemoryProposal[]
  undoable: readonly MemoryProposal[]
  dismissed: ReadonlySet<string>
  busy: boolean
  /** Nothing could be read, or an answer was not taken. */
  error: TextKey | undefined
  /** What came of taking a change back. */
  feedback: { proposal: MemoryProposal; text: TextKey } | undefined
}

/** What one Bot has remembered or would like to, for its conversations. */
export class MemoryNotices extends Store<State> {
  readonly #peer: BrainPeer
  readonly #botId: string
  /**
   * Ends answers, while #reading ends a single refresh.
   */
  #lifetime = new AbortController()
  /** Whether each was young enough to be shown when it was first seen, and under which message. */
  readonly #seen = new Map<string, string | null>()
  #reading: AbortController | undefined
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(peer: BrainPeer, botId: string) {
    super({ pending: [], undoable: [], dismissed: readDismissed(botId), busy: false, error: undefined, feedback: undefined })
    this.#peer = peer
    this.#botId = botId
  }

  /** Gives what ends it. */
  start(): () => void {
    // An aborted controller stays aborted, so each start needs a new one.
    const lifetime = (this.#lifetime = new AbortController())
    const unsubscribe = this.#peer.on('memory.changed', ({ botId }) => {
      // The first event sets the timer and later ones leave it alone: events at 0, 100 and 200 ms
      // lead to one reading at 250 ms.
      if (botId === this.#botId) this.#timer ??= setTimeout(() => void this.refresh(), COALESCE_MS)
    })
    void this.refresh()
    return () => {
      unsubscribe()
      clearTimeout(this.#timer)
      // Without this a later start would find the old handle, and ??= would not set a timer again.
      this.#timer = undefined
      this.#reading?.abort()
      lifetime.abort()
    }
  }

  readonly refresh = async (): Promise<void> => {
    // This reading covers whatever the timer was waiting for, and replaces an earlier one still
    // under way, so that an older answer cannot overwrite a newer one.
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#reading?.abort()
    const { signal } = (this.#reading = new AbortController())
    try {
      const { bot, proposals, undoable = [] } = await this.#peer.call('bots.profile', { botId: this.#botId }, { signal })
      if (signal.aborted || bot.id !== this.#botId) return
      const pending = proposals.filter(({ status }) => status === 'pending')
      this.patch({ pending, undoable, dismissed: this.#judge(undoable), error: undefined })
    } catch (error) {
      // A lost connection leaves the last lists on show; other failures empty them.
      if (!signal.aborted && !isDisconnected(error)) this.patch({ pending: [], undoable: [], error: memoryAnswerError(error) })
    }
  }

  readonly resolve = (proposal: MemoryProposal, accept: boolean): Promise<void> =>
    this.#answer(proposal, accept, (error) => this.patch({ error: memoryAnswerError(error) }))

  readonly undo = (proposal: MemoryProposal): Promise<void> =>
    this.#answer(proposal, false, (error) => {
      const isBusy = error instanceof RpcError && error.code === RpcErrorCodes.busy
      this.patch({ feedback: { proposal, text: isBusy ? 'workspace.undoConflict' : memoryAnswerError(error) } })
    })

  /**
   * The stored keys are merged in first, or those written by another window would be lost.
   */
  readonly dismiss = (proposal: MemoryProposal): void => void this.#keep(new Set([...readDismissed(this.#botId), ...this.getSnapshot().dismissed, noticeKey(proposal)]))

  async #answer(proposal: MemoryProposal, accept: boolean, failed: (error: unknown) => void): Promise<void> {
    const { signal } = this.#lifetime
    if (this.getSnapshot().busy || signal.aborted) return
    this.patch({ busy: true, error: undefined, feedback: undefined })
    let problem: unknown
    try {
      const { proposal: answered } = await this.#peer.call('memory.resolve', { proposalId: proposal.id, accept }, { signal })
      // The proposal as it was when sent: already accepted means that this was an undo. Answers to
      // pending ones give no feedback.
      if (proposal.status === 'accepted') {
        this.patch({ feedback: { proposal, text: answered.status === 'rejected' ? 'workspace.undoDone' : 'workspace.undoUnavailable' } })
      }
    } catch (error) {
      problem = error
    }
    if (signal.aborted) return
    // Comes before failed, because a successful refresh clears error and would wipe the message.
    // busy holds until the new lists are in, which keeps the same proposal from being answered
    // twice.
    await this.refresh()
    if (problem !== undefined) failed(problem)
    this.patch({ busy: false })
  }

  /** What is old when it is first seen was seen elsewhere, or nobody looked; one that has moved is news again. */
  #judge(undoable: readonly MemoryProposal[]): ReadonlySet<string> {
    const live = new Set(undoable.map(noticeKey))
    const known = new Set([...readDismissed(this.#botId), ...this.getSnapshot().dismissed])
    // A known key that is no longer live may mean that its proposal has moved: with 'p1@m1' known
    // and 'p1@m2' live, 'p1' lands here and is shown again however old it is.
    const movedIds = new Set([...known].filter((key) => !live.has(key)).map((key) => key.split('@', 1)[0]))
    const dismissed = new Set([...known].filter((key) => live.has(key)))
    for (const proposal of undoable) {
      const { id, messageId, createdAt } = proposal
      // undefined means not seen by this store yet, null means seen without a message. One already
      // seen under the same message is not judged by age again, so a refresh cannot cut short a
      // notice on show.
      const before = this.#seen.get(id)
      this.#seen.set(id, messageId)
      const hasMoved = before !== undefined ? before !== messageId : movedIds.has(id)
      if (before !== messageId && !hasMoved && Date.now() - Date.parse(createdAt) >= AUTO_NOTICE_MS) dismissed.add(noticeKey(proposal))
    }
    return this.#keep(dismissed)
  }

  #keep(dismissed: ReadonlySet<string>): ReadonlySet<string> {
    writeDismissed(this.#botId, dismissed)
    this.patch({ dismissed })
    return dismissed
  }
}
