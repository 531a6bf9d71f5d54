/*
 * Holds the log's entries and the counts by type for one scope and keeps them current while it is
 * started. Events from the peer are gathered into a refresh, which reads from the newest entry
 * down to those already held, while loadMore goes on from the older end. Both go through one step
 * that allows a single read of entries at a time; the counts are fetched beside it and fail on
 * their own.
 */
import type { AuditEntry } from '#contract/audit/entry.ts'

import type { BrainPeer } from '../base/rpc.ts'
import { Store } from '../base/stores/store.ts'
import { type ActivityType, countTypes } from './activityKinds.ts'
import { AuditPager, type AuditScope, compareEntries } from './auditPager.ts'

const LIMIT_MS = 30_000
const QUIET_MS = 250

export interface AuditListState {
  entries: readonly AuditEntry[]
  loading: boolean
  error: boolean
  more: boolean
  counts: Readonly<Record<ActivityType, number>> | undefined
  countsFailed: boolean
}

/** The activity log's entries in one scope, which grow at their head while Bots work and at their end when asked. */
export class AuditList extends Store<AuditListState> {
  readonly #peer: BrainPeer
  readonly #scope: AuditScope
  #over = new AbortController()
  /**
   * Goes on at the old end. The first successful read puts its own pager here, so loadMore
   * continues where that read stopped.
   */
  #older: AuditPager
  #timer: number | undefined
  #reading: Promise<void> | undefined
  #wantsFresh = false

  constructor(peer: BrainPeer, scope: AuditScope) {
    super({ entries: [], loading: true, error: false, more: false, counts: undefined, countsFailed: false })
    this.#peer = peer
    this.#scope = scope
    this.#older = this.#pager()
  }

  readonly start = (): (() => void) => {
    // An aborted controller cannot be used again, so each start needs a new one.
    this.#over = new AbortController()
    const later = (): void => {
      // The first event sets the timer and later ones join it: events at 0, 100 and 200 ms lead to
      // one refresh at 250 ms.
      this.#timer ??= window.setTimeout(() => {
        this.#timer = undefined
        this.refresh()
      }, QUIET_MS)
    }
    const subscriptions = [
      this.#peer.on('approval.requested', later),
      this.#peer.on('approval.resolved', later),
      this.#peer.on('chat.tool', ({ phase }) => phase === 'end' && later()),
      this.#peer.on('chat.done', later),
      this.#peer.on('backgroundCommands.changed', later),
    ]
    this.refresh()
    return () => {
      this.#over.abort()
      clearTimeout(this.#timer)
      this.#timer = undefined
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }

  /** Adds what is new. Asked for while it reads, it reads once more. */
  readonly refresh = (): void => {
    void this.#count()
    if (this.#reading) this.#wantsFresh = true
    else this.#begin(() => this.#readHead())
  }

  readonly loadMore = (): void => {
    // Dropped, not queued, while another read runs.
    if (!this.#reading) this.#begin(() => this.#older.next())
  }

  #begin(read: () => Promise<AuditEntry[]>): void {
    // Kept from the beginning of the read, so an answer that arrives after a stop changes nothing,
    // even if the list has been started again since.
    const { signal } = this.#over
    this.patch({ loading: true, error: false })
    this.#reading = read()
      .then(
        (entries) => signal.aborted || this.#take(entries),
        () => signal.aborted || this.patch({ loading: false, error: true }),
      )
      .then(() => {
        this.#reading = undefined
        if (!this.#wantsFresh) return
        this.#wantsFresh = false
        // Asks the current controller, not the one kept above: if the list was stopped and started
        // during the read, the refresh that the new start wanted still takes place.
        if (!this.#over.signal.aborted) this.refresh()
      })
  }

  #take(read: readonly AuditEntry[]): void {
    const known = this.getSnapshot().entries
    const ids = new Set(known.map(({ id }) => id))
    const added = read.filter(({ id }) => !ids.has(id))
    // Reads may overlap with what is held, so known ids are left out first. With nothing new the
    // same array stays in the state.
    const entries = added.length > 0 ? [...known, ...added].sort(compareEntries) : known
    this.patch({ entries, loading: false, error: false, more: this.#older.more })
  }

  /** Reads until it meets what is there, so that no hole is left. */
  async #readHead(): Promise<AuditEntry[]> {
    const [newest] = this.getSnapshot().entries
    const head = this.#pager()
    const read: AuditEntry[] = []
    do {
      read.push(...(await head.next()))
      const last = read.at(-1)
      // Zero or more means that the last entry read is the newest known one or older. With 10:00
      // as the newest known, a read down to 10:05 goes on and one down to 09:58 stops. If a later
      // piece fails, everything read here is dropped, so no gap can appear.
      if (newest && last && compareEntries(last, newest) >= 0) return read
    } while (newest && head.more)
    if (!newest) this.#older = head
    return read
  }

  async #count(): Promise<void> {
    const { signal } = this.#over
    const { botId, groupId, from, showsInternal } = this.#scope
    try {
      const query = { ...(botId && { botId }), ...(groupId && { groupId }), ...(from && { from }) }
      const buckets = await this.#peer.call('audit.counts', query, { signal, timeoutMs: LIMIT_MS })
      if (!signal.aborted) this.patch({ counts: countTypes(buckets, showsInternal), countsFailed: false })
    } catch {
      if (!signal.aborted) this.patch({ counts: undefined, countsFailed: true })
    }
  }

  #pager(): AuditPager {
    // The signal is looked up at each call, so a pager that outlives a stop works again after the
    // next start.
    return new AuditPager((query) => this.#peer.call('audit.list', query, { signal: this.#over.signal, timeoutMs: LIMIT_MS }), this.#scope)
  }
}
