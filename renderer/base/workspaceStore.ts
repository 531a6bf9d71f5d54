import { type BrainPeer, isDisconnected } from './rpc.ts'
import { Store } from './stores/store.ts'
import { keepEqual, keepRecords } from './stores/unchanged.ts'
import { readSummaries } from './summaries.ts'
import { emptyWorkspace, type Workspace, type WorkspaceSource } from './workspace.ts'

const QUIET_MS = 250

/** Reads what the window knows of Bots and conversations, and again whatever of it changes. */
export class WorkspaceStore extends Store<Workspace> implements WorkspaceSource {
  #binding: Binding | undefined

  constructor() {
    super(emptyWorkspace)
  }

  /** Begins with a brain, and goes on until the returned function is called. */
  follow(peer: BrainPeer): () => void {
    const binding = new Binding(peer, this)
    this.#binding = binding
    void binding.read(true)
    return () => {
      binding.end()
      if (this.#binding === binding) this.#binding = undefined
    }
  }

  readonly refresh = async (): Promise<void> => this.#binding?.read(true)
}

/** The reading from one brain. */
class Binding {
  readonly #peer: BrainPeer
  readonly #store: Store<Workspace>
  readonly #over = new AbortController()
  readonly #subscriptions: readonly (() => void)[]
  #changed = new Set<string>()
  #timer: number | undefined
  #reading = Promise.resolve()
  #readAt = 0

  constructor(peer: BrainPeer, store: Store<Workspace>) {
    this.#peer = peer
    this.#store = store
    this.#subscriptions = [
      peer.on('bots.changed', () => this.#change()),
      peer.on('sidebar.changed', ({ conversationKey }) => this.#change(conversationKey)),
      peer.on('chat.message', ({ botId, groupId }) => this.#change(groupId === undefined ? `dm:${botId}` : `group:${groupId}`)),
    ]
  }

  end(): void {
    this.#over.abort()
    clearTimeout(this.#timer)
    for (const unsubscribe of this.#subscriptions) unsubscribe()
  }

  /** After whatever is being read already. */
  read(all = false): Promise<void> {
    if (all) for (const key of this.#store.getSnapshot().summaries.keys()) this.#changed.add(key)
    this.#reading = this.#reading.then(() => this.#read())
    return this.#reading
  }

  async #read(): Promise<void> {
    const { signal } = this.#over
    const again = this.#changed
    this.#changed = new Set()
    this.#readAt = performance.now()
    try {
      const header = await readWorkspaceHeader(this.#peer, signal)
      const known = this.#store.getSnapshot()
      const keys = header.entries.map(({ conversationKey }) => conversationKey)
      const news = await readSummaries(this.#peer, keys.filter((key) => again.has(key) || !known.summaries.has(key)))
      if (signal.aborted) return
      this.#store.patch({
        bots: keepRecords(known.bots, header.bots, idOf),
        entries: keepRecords(known.entries, header.entries, ({ conversationKey }) => conversationKey),
        sections: keepRecords(known.sections, header.sections, idOf),
        archivedCount: header.archivedCount,
        summaries: merged(known.summaries, news),
        loading: false,
        error: false,
      })
    } catch (error) {
      for (const key of again) this.#changed.add(key)
      if (!signal.aborted && !isDisconnected(error)) this.#store.patch({ loading: false, error: true })
    }
  }

  /** Events come in bursts: the first is followed at once, and one more reading serves all others. */
  #change(key?: string): void {
    if (key !== undefined) this.#changed.add(key)
    this.#timer ??= window.setTimeout(() => {
      this.#timer = undefined
      void this.read()
    }, this.#readAt + QUIET_MS - performance.now())
  }
}

/** All that the sidebar needs to draw its rows. */
async function readWorkspaceHeader(peer: BrainPeer, signal: AbortSignal): Promise<Pick<Workspace, 'bots' | 'entries' | 'sections' | 'archivedCount'>> {
  const [bots, { entries, groups: sections, archivedCount = 0 }] = await Promise.all([
    peer.call('bots.list', { limit: 200 }, { signal }),
    peer.call('sidebar.list', { limit: 50 }, { signal }),
  ])
  return { bots, entries, sections, archivedCount }
}

const idOf = ({ id }: { id: string }): string => id

function merged<Key, Value>(known: ReadonlyMap<Key, Value>, news: ReadonlyMap<Key, Value>): ReadonlyMap<Key, Value> {
  const changed = [...news].filter(([key, value]) => !known.has(key) || keepEqual(known.get(key), value) !== known.get(key))
  return changed.length === 0 ? known : new Map([...known, ...changed])
}
