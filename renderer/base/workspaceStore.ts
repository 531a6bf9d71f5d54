/*
 * Keeps one Workspace snapshot up to date from the brain that is being followed. WorkspaceStore
 * holds the snapshot and hands refresh and more to its current Binding, which listens to events,
 * marks what they make stale and reads again. Readings run one after another: each takes the
 * marks, reads the lists, then the summaries that are missing or marked, and patches the store
 * with known records in place of equal ones. A failed reading puts its marks back for the next.
 * The inbox count and the live work are read beside this chain.
 */
import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'
import { inboxTotal } from '#contract/inbox/total.ts'
import type { SidebarEntry } from '#contract/sidebar/sidebar.ts'
import { sidebarKeyOf } from '#contract/sidebar/sidebarKeyOf.ts'

import { LiveWork } from './liveWork.ts'
import { type BrainPeer, isDisconnected } from './rpc.ts'
import { readUpTo } from './stores/readUpTo.ts'
import { Store } from './stores/store.ts'
import { keepEqual, keepRecords } from './stores/unchanged.ts'
import { readSummaries } from './summaries.ts'
import { emptyWorkspace, type Workspace, type WorkspaceSource } from './workspace.ts'

const QUIET_MS = 250
const PAGE = 50

/** Reads what the window knows of Bots and conversations, and again whatever of it changes. */
export class WorkspaceStore extends Store<Workspace> implements WorkspaceSource {
  #binding: Binding | undefined

  constructor() {
    super(emptyWorkspace)
  }

  /** Begins with a brain, and goes on until the returned function is called. */
  follow(peer: BrainPeer): () => void {
    const binding = new Binding(peer, this)
    // An earlier binding isn't ended here; that is left to the function that its own follow
    // returned.
    this.#binding = binding
    void binding.refresh()
    return () => {
      binding.end()
      // If another brain was followed meanwhile, stopping the old one must not take away the new
      // binding.
      if (this.#binding === binding) this.#binding = undefined
    }
  }

  /**
   * Arrow functions keep their store when they are handed on by themselves. Without a binding they
   * resolve at once and read nothing.
   */
  readonly refresh = async (): Promise<void> => this.#binding?.refresh()
  readonly more = async (): Promise<void> => this.#binding?.more()
}

/** The reading from one brain. */
class Binding {
  readonly #peer: BrainPeer
  readonly #store: Store<Workspace>
  readonly #over = new AbortController()
  readonly #work: LiveWork
  readonly #subscriptions: readonly (() => void)[]
  /** Conversations that events told of since they were read; of those that an earlier brain told of, nobody knows. */
  #changed: Set<string>
  /** Bots carry their pictures, so they are read again only when one changed; groups likewise. */
  #botsChanged = true
  #groupsChanged = true
  #timer: number | undefined
  /**
   * The tail of the chain of readings; each new one is hung onto it, so two never patch the lists
   * at the same time.
   */
  #reading = Promise.resolve()
  #readAt = 0
  /** How many conversations: those that the person asked for stay. */
  #wanted: number

  constructor(peer: BrainPeer, store: Store<Workspace>) {
    this.#peer = peer
    this.#store = store
    this.#changed = new Set(store.getSnapshot().summaries.keys())
    // A new brain takes over the length that is shown: after 130 entries it reads 130 again, not
    // 50.
    this.#wanted = Math.max(PAGE, store.getSnapshot().entries.length)
    this.#work = new LiveWork(peer, (work) => store.patch(work))
    this.#subscriptions = [
      peer.on('bots.changed', () => {
        this.#botsChanged = true
        this.#change()
      }),
      peer.on('groups.changed', ({ groupId }) => {
        this.#groupsChanged = true
        this.#change(`group:${groupId}`)
      }),
      peer.on('inbox.changed', () => void this.#readInbox()),
      peer.on('sidebar.changed', ({ conversationKey }) => {
        // A group's topic is named after its first message.
        const { groups } = this.#store.getSnapshot()
        // Once a group has its title, a sidebar event for it no longer causes the groups to be
        // read.
        if (groups.some(({ id, topicTitle }) => !topicTitle && conversationKey === `group:${id}`)) this.#groupsChanged = true
        this.#change(conversationKey)
      }),
      peer.on('chat.message', (message) => this.#change(sidebarKeyOf(message))),
    ]
  }

  end(): void {
    // The abort comes first, so that calls which fail because of it find the signal over and don't
    // show an error.
    this.#over.abort()
    this.#work.end()
    clearTimeout(this.#timer)
    for (const unsubscribe of this.#subscriptions) unsubscribe()
  }

  async refresh(): Promise<void> {
    // Set before the reading is queued: one that runs already has taken its marks, so these go to
    // the next. Summaries aren't forced; known ones without an event stay as they are.
    this.#botsChanged = true
    this.#groupsChanged = true
    // Without the list, what events tell is known all the same.
    await Promise.all([this.#read(), this.#work.read(this.#over.signal).catch(() => {}), this.#readInbox()])
  }

  async more(): Promise<void> {
    // Counts from what is shown, so 50 entries make 100 wanted. The list is then read from its top
    // again, not just the added part.
    this.#wanted = this.#store.getSnapshot().entries.length + PAGE
    await this.#read()
  }

  async #readInbox(): Promise<void> {
    // A failed call leaves the count that is shown.
    const counts = await this.#peer.call('inbox.counts', undefined, { signal: this.#over.signal }).catch(() => undefined)
    if (!counts || this.#over.signal.aborted) return
    this.#store.patch({ inboxCount: inboxTotal(counts) })
  }

  /** After whatever is being read already. */
  #read(): Promise<void> {
    // #readAgain catches failed readings itself, so one of them doesn't block those queued behind
    // it.
    this.#reading = this.#reading.then(() => this.#readAgain())
    return this.#reading
  }

  async #readAgain(): Promise<void> {
    const { signal } = this.#over
    // The marks are taken and reset before the first await. An event that comes during the reading
    // thus marks the fresh set and isn't lost when this reading ends.
    const [again, botsChanged, groupsChanged] = [this.#changed, this.#botsChanged, this.#groupsChanged]
    this.#changed = new Set()
    this.#botsChanged = false
    this.#groupsChanged = false
    this.#readAt = performance.now()
    try {
      const [bots, groups, sidebar] = await Promise.all([
        botsChanged ? readBots(this.#peer, signal) : this.#store.getSnapshot().bots,
        groupsChanged ? readGroups(this.#peer, signal) : this.#store.getSnapshot().groups,
        readSidebar(this.#peer, this.#wanted, signal),
      ])
      const known = this.#store.getSnapshot()
      const keys = sidebar.entries.map(({ conversationKey }) => conversationKey)
      // A conversation is asked about if an event named it or it has no summary yet; the others
      // cost no call.
      const news = await readSummaries(this.#peer, keys.filter((key) => again.has(key) || !known.summaries.has(key)))
      // readSummaries isn't given the signal, so a binding that ended meanwhile must be stopped
      // here, before it writes over what a later one has read.
      if (signal.aborted) return
      this.#store.patch({
        ...sidebar,
        bots: keepRecords(known.bots, bots, idOf),
        groups: keepRecords(known.groups, groups, idOf),
        entries: keepRecords(known.entries, sidebar.entries, ({ conversationKey }) => conversationKey),
        sections: keepRecords(known.sections, sidebar.sections, idOf),
        summaries: merged(known.summaries, news),
        loading: false,
        error: false,
      })
    } catch (error) {
      // Added to the current set instead of replacing it, since events may have filled that during
      // the failed reading.
      for (const key of again) this.#changed.add(key)
      this.#botsChanged ||= botsChanged
      this.#groupsChanged ||= groupsChanged
      // A lost connection or an ended binding isn't shown as an error; what was there stays,
      // loading included.
      if (!signal.aborted && !isDisconnected(error)) this.#store.patch({ loading: false, error: true })
    }
  }

  /** Events come in bursts: the first is followed at once, and one more reading serves all others. */
  #change(key?: string): void {
    if (key !== undefined) this.#changed.add(key)
    // While a timer is pending, further events just add their keys. If the last reading began 100
    // ms ago, this waits 150 ms; if it began 400 ms ago, the delay is negative and the timer fires
    // as soon as it can.
    this.#timer ??= window.setTimeout(() => {
      // Cleared before reading, so that an event during the reading can set the next timer.
      this.#timer = undefined
      void this.#read()
    }, this.#readAt + QUIET_MS - performance.now())
  }
}

const readBots = (peer: BrainPeer, signal: AbortSignal): Promise<Bot[]> =>
  readUpTo(Infinity, (last, limit) => peer.call('bots.list', { before: last?.id, limit }, { signal }))

const readGroups = (peer: BrainPeer, signal: AbortSignal): Promise<Group[]> =>
  readUpTo(Infinity, (last, limit) => peer.call('groups.list', { before: last?.id, limit }, { signal }))

async function readSidebar(
  peer: BrainPeer,
  wanted: number,
  signal: AbortSignal,
): Promise<Pick<Workspace, 'entries' | 'sections' | 'archivedCount' | 'hasMore'>> {
  let rest: Pick<Workspace, 'sections' | 'archivedCount'> = { sections: [], archivedCount: 0 }
  const entries = await readUpTo<SidebarEntry>(wanted, async (last, limit) => {
    // The cursor is the bare id: "dm:abc" gives "abc". Without a last entry there is no cursor.
    const page = await peer.call('sidebar.list', { before: last?.conversationKey.split(':')[1], limit }, { signal })
    // Each page brings the sections and the archived count again; those of the last page read are
    // kept.
    rest = { sections: page.groups, archivedCount: page.archivedCount ?? 0 }
    return page.entries
  })
  // A full count is taken to mean that more may follow. A list of exactly 50 says so too, until
  // 100 are wanted and 50 come.
  return { ...rest, entries, hasMore: entries.length === wanted }
}

const idOf = ({ id }: { id: string }): string => id

function merged<Key, Value>(known: ReadonlyMap<Key, Value>, news: ReadonlyMap<Key, Value>): ReadonlyMap<Key, Value> {
  // keepEqual gives back the known value for an equal one, so a differing identity means a real
  // change. The has check lets new keys through. If nothing is left, the known map itself is
  // returned and its identity holds.
  const changed = [...news].filter(([key, value]) => !known.has(key) || keepEqual(known.get(key), value) !== known.get(key))
  return changed.length === 0 ? known : new Map([...known, ...changed])
}
