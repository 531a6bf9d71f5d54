import { recordedFact } from '#contract/chat/usage.ts'
import { userQuestionPause } from '#contract/execution/question.ts'
import { splitInboxCursor } from '#contract/inbox/cursor.ts'
import type { InboxCounts, InboxItem } from '#contract/inbox/item.ts'

import { type BrainPeer, isDisconnected } from '../base/rpc.ts'
import { readUpTo } from '../base/stores/readUpTo.ts'
import { Store } from '../base/stores/store.ts'
import { keepEqual } from '../base/stores/unchanged.ts'
import { type InboxFilter, kindsShown } from './filters.ts'

const PAGE = 50
const QUIET_MS = 250

export interface ShownItem {
  item: InboxItem
  /** It waits no longer, and stays where it is to say so. */
  isOver: boolean
}

export interface InboxState {
  items: readonly ShownItem[]
  /** What has come since, to be shown above the others when nobody is about to press anything. */
  news: readonly InboxItem[]
  counts: InboxCounts
  loading: boolean
  error: boolean
  more: boolean
}

/**
 * What waits for the person, for as long as they look at it. Nothing that is shown moves or goes by itself: what ended stays as
 * its result, and what is new waits until it is asked for.
 */
export class InboxList extends Store<InboxState> {
  readonly #peer: BrainPeer
  #filter: InboxFilter | undefined
  /** What is shown was chosen by another filter, or by none yet: the next answer takes its place. */
  #isOutdated = true
  #over = new AbortController()
  #timer: number | undefined
  #reading: Promise<void> | undefined
  #again = false

  constructor(peer: BrainPeer) {
    super({ items: [], news: [], counts: { approval: 0, memory: 0, provider: 0 }, loading: true, error: false, more: false })
    this.#peer = peer
  }

  readonly start = (): (() => void) => {
    this.#over = new AbortController()
    const peer = this.#peer
    const subscriptions = [
      peer.on('inbox.changed', () => {
        this.#timer ??= window.setTimeout(() => {
          this.#timer = undefined
          void this.refresh()
        }, QUIET_MS)
      }),
      peer.on('approval.resolved', ({ id, ...ending }) =>
        this.#settle((item) => ('approval' in item && item.approval.id === id ? { ...item, approval: { ...item.approval, ...ending } } : undefined))),
      peer.on('memory.changed', ({ reason, proposalId, memoryId }) => {
        if (reason !== 'resolved') return
        this.#settle((item) => {
          // Forgetting leaves no memory by which to tell a yes from a no.
          if (item.kind !== 'memory' || item.proposal.id !== proposalId || item.proposal.status !== 'pending' || item.proposal.action === 'remove') return undefined
          return { ...item, proposal: { ...item.proposal, status: memoryId ? 'accepted' : 'rejected' } }
        })
      }),
      peer.on('chat.notice', (notice) => {
        if (notice.kind !== 'computer_handoff' || notice.status === 'pending') return
        this.#settle((item) => (item.kind === 'computer_handoff' && item.notice.id === notice.id ? { ...item, notice } : undefined))
      }),
      peer.on('chat.message', ({ message }) => {
        const pause = userQuestionPause(message)
        if (pause?.answer) this.#settle((item) => (item.kind === 'user_question' && item.message.id === message.id ? { ...item, message, pause } : undefined))
        if (recordedFact(message, 'groupWorkflowDecision')) this.#settle((item) => (item.kind === 'group_plan_action' && item.message.id === message.id ? { ...item, message } : undefined))
      }),
      peer.on('groups.plan.changed', ({ messageId, card }) => {
        const isDecided = card.status === 'started' || card.status === 'modify'
        this.#settle((item) => (item.kind === 'group_plan' && item.messageId === messageId ? { ...item, card } : undefined), isDecided)
      }),
    ]
    void this.refresh()
    return () => {
      this.#over.abort()
      clearTimeout(this.#timer)
      this.#timer = undefined
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }

  /** What the filter leaves is there at once, and the rest with the answer. */
  readonly choose = (filter: InboxFilter | undefined): void => {
    this.#filter = filter
    this.#isOutdated = true
    this.patch({ items: this.getSnapshot().items.filter(this.#isChosen), news: [], loading: true, error: false, more: false })
    void this.refresh()
  }

  /** Reads again as far as the person has come; what was asked for meanwhile is answered by one more reading. */
  readonly refresh = async (): Promise<void> => {
    this.#again = this.#reading !== undefined
    this.#reading ??= this.#readAll().finally(() => {
      this.#reading = undefined
      if (this.#again && !this.#over.signal.aborted) void this.refresh()
    })
    return this.#reading
  }

  readonly loadMore = async (): Promise<void> => {
    const filter = this.#filter
    const last = this.getSnapshot().items.findLast(({ isOver }) => !isOver)?.item.cursor
    const { signal } = this.#over
    this.patch({ loading: true, error: false })
    try {
      const page = await this.#read(last, PAGE, signal)
      if (signal.aborted || filter !== this.#filter) return
      const known = new Set(this.getSnapshot().items.map(({ item }) => item.cursor))
      const added = page.filter(({ cursor }) => !known.has(cursor)).map((item) => ({ item, isOver: false }))
      this.patch({ items: [...this.getSnapshot().items, ...added], more: page.length === PAGE, loading: false })
    } catch {
      if (!signal.aborted) this.patch({ loading: false, error: true })
    }
  }

  readonly showNews = (): void => {
    const { items, news } = this.getSnapshot()
    if (news.length > 0) this.patch({ items: [...news.map((item) => ({ item, isOver: false })), ...items], news: [] })
  }

  /** Shows what became of an item where it stands. */
  readonly record = (item: InboxItem, isOver = true): void =>
    this.#settle(({ cursor }) => (cursor === item.cursor ? item : undefined), isOver)

  readonly forget = (cursor: string): void => {
    this.patch({ items: this.getSnapshot().items.filter(({ item }) => item.cursor !== cursor) })
  }

  #settle(change: (item: InboxItem) => InboxItem | undefined, isOver = true): void {
    const items = this.getSnapshot().items.map((shown) => {
      const settled = change(shown.item)
      return settled ? { item: settled, isOver } : shown
    })
    this.patch({ items })
  }

  readonly #isChosen = ({ item }: ShownItem): boolean => kindsShown(this.#filter).includes(item.kind)

  async #readAll(): Promise<void> {
    const { signal } = this.#over
    const filter = this.#filter
    try {
      const length = Math.max(PAGE, this.getSnapshot().items.filter(({ isOver }) => !isOver).length)
      const [counts, listed] = await Promise.all([
        this.#peer.call('inbox.counts', {}, { signal }),
        readUpTo<InboxItem>(length, (last, limit) => this.#read(last?.cursor, limit, signal)),
      ])
      // Another choice reads for itself.
      if (signal.aborted || filter !== this.#filter) return
      this.#take(listed, length)
      this.patch({ counts: keepEqual(this.getSnapshot().counts, counts), loading: false, error: false })
    } catch (error) {
      if (!signal.aborted && filter === this.#filter && !isDisconnected(error)) this.patch({ loading: false, error: true })
    }
  }

  #take(listed: readonly InboxItem[], length: number): void {
    const { items } = this.getSnapshot()
    const byCursor = new Map(listed.map((item) => [item.cursor, item]))
    const end = listed.at(-1)?.cursor
    const isWhole = listed.length < length
    const kept = items.map((shown): ShownItem => {
      const { cursor } = shown.item
      const listedItem = byCursor.get(cursor)
      byCursor.delete(cursor)
      if (shown.isOver) return shown
      if (listedItem) return { item: keepEqual(shown.item, listedItem), isOver: false }
      // Further down than was read nothing is known of it.
      return isWhole || (end !== undefined && compareCursors(cursor, end) < 0) ? { ...shown, isOver: true } : shown
    })
    const added = [...byCursor.values()]
    if (this.#isOutdated || items.length === 0) {
      this.#isOutdated = false
      // What was answered here stays as its result, below what waits.
      const results = kept.filter(({ item, isOver }) => isOver && !listed.some(({ cursor }) => cursor === item.cursor))
      return this.patch({ items: [...listed.map((item) => ({ item, isOver: false })), ...results], news: [], more: !isWhole })
    }
    const first = items[0]?.item.cursor ?? ''
    this.patch({
      items: kept.every((shown, index) => shown.item === items[index]?.item && shown.isOver === items[index]?.isOver) ? items : kept,
      news: added.filter(({ cursor }) => compareCursors(cursor, first) < 0),
    })
  }

  /** The brain lists all kinds or one. */
  async #read(before: string | undefined, limit: number, signal: AbortSignal): Promise<InboxItem[]> {
    const page = { limit, ...(before !== undefined && { before }) }
    if (!this.#filter) return this.#peer.call('inbox.list', page, { signal })
    const lists = await Promise.all(kindsShown(this.#filter).map((kind) => this.#peer.call('inbox.list', { ...page, kind }, { signal })))
    return lists.flat().sort((one, other) => compareCursors(one.cursor, other.cursor)).slice(0, limit)
  }
}

/** Newest first, as the brain orders them. */
function compareCursors(one: string, other: string): number {
  const [left, right] = [one, other].map(splitInboxCursor)
  if (!left || !right) return 0
  for (const part of ['at', 'kind', 'key'] as const) {
    if (left[part] !== right[part]) return left[part] < right[part] ? 1 : -1
  }
  return 0
}
