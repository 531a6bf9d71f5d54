/*
 * Keeps the unfinished runs and the open requests of all Bots in two maps, and hands both to one
 * callback. Subscriptions begin in the constructor, read loads the lists, and end unsubscribes.
 * While a read is under way, events note in #told what they touched; the merge then takes those
 * entries from the current maps and the rest from the lists. Maps are replaced and not altered, so
 * a published Work stays as it was.
 */
import type { Approval } from '#contract/approvals/approval.ts'
import type { Events } from '#contract/events.ts'
import type { Payload } from '#contract/rpc/tables.ts'
import type { RunStatus } from '#contract/runs/run.ts'

import type { BrainPeer } from './rpc.ts'

/** A run that has not ended. */
export interface LiveRun {
  botId: string
  groupId?: string | undefined
  conversationId?: string | undefined
  state: Exclude<RunStatus, 'done' | 'error' | 'aborted'>
}

/** What waits for the person's decision. */
export type LiveRequest = Pick<Approval, 'botId' | 'runId' | 'conversationId'>

export interface Work {
  runs: ReadonlyMap<string, LiveRun>
  requests: ReadonlyMap<string, LiveRequest>
}

const PAGE = 200

/** Follows what all Bots do at this moment. Events are newer than any list that was asked for before them. */
export class LiveWork {
  readonly #peer: BrainPeer
  readonly #publish: (work: Work) => void
  readonly #subscriptions: readonly (() => void)[]
  #runs: ReadonlyMap<string, LiveRun> = new Map()
  #requests: ReadonlyMap<string, LiveRequest> = new Map()
  /** Runs, conversations and requests that events told of since the latest reading began. */
  #told = new Set<string>()

  constructor(peer: BrainPeer, publish: (work: Work) => void) {
    this.#peer = peer
    this.#publish = publish
    this.#subscriptions = [
      peer.on('chat.status', (status) => this.#receiveStatus(status)),
      peer.on('approval.requested', ({ id, ...request }) => {
        this.#told.add(id)
        this.#change({ requests: new Map(this.#requests).set(id, requestOf(request)) })
      }),
      peer.on('approval.resolved', ({ id }) => {
        // Noted even when the request is unknown here, so a list asked for earlier can't bring it
        // back.
        this.#told.add(id)
        this.#change({ requests: without(this.#requests, (_request, key) => key === id) })
      }),
    ]
  }

  end(): void {
    for (const unsubscribe of this.#subscriptions) unsubscribe()
  }

  async read(signal: AbortSignal): Promise<void> {
    // The new set also identifies this reading: when another one begins, #told is a different set
    // and the older answer is dropped.
    const told = (this.#told = new Set())
    const [runs, requests] = await Promise.all([
      this.#peer.call('chat.runs', { unfinished: true, limit: PAGE }, { signal }),
      this.#peer.call('approvals.pending', { limit: PAGE }, { signal }),
    ])
    // A newer reading knows better.
    if (told !== this.#told) return
    // Turns a null group into undefined, as in the runs that events bring, and leaves out those
    // that have ended.
    const listedRuns = runs.flatMap(({ id, status, groupId, ...run }): [string, LiveRun][] =>
      isLive(status) ? [[id, { ...run, groupId: groupId ?? undefined, state: status }]] : [])
    // A place is told when an idle event named no run. If "b1 t1" was told, a listed run of b1 in
    // t1 is dropped whatever its id.
    const isTold = (id: string, run: LiveRun): boolean => told.has(id) || told.has(placeOf(run))
    // An entry that is neither listed nor told disappears, which clears runs that ended unnoticed
    // before this reading.
    this.#change({
      runs: new Map([...listedRuns.filter(([id, run]) => !isTold(id, run)), ...[...this.#runs].filter(([id, run]) => isTold(id, run))]),
      requests: new Map([
        ...requests.filter(({ id }) => !told.has(id)).map((request) => [request.id, requestOf(request)] as const),
        ...[...this.#requests].filter(([id]) => told.has(id)),
      ]),
    })
  }

  #receiveStatus({ runId, state, botId, conversationId, groupId }: Payload<Events, 'chat.status'>): void {
    if (botId === undefined) return
    const place = placeOf({ botId, conversationId })
    if (state !== 'idle') {
      // Runs are kept by id, so an active state without one can't be stored.
      if (runId === null) return
      this.#told.add(runId)
      const known = this.#runs.get(runId)
      // A repeated state publishes nothing, but its id was noted above and so still wins over the
      // list.
      if (known?.state === state && placeOf(known) === place) return
      return this.#change({ runs: new Map(this.#runs).set(runId, { botId, conversationId, groupId, state }) })
    }
    // Without a run id the whole place is noted, and the next line removes all runs in it.
    this.#told.add(runId ?? place)
    this.#change({ runs: without(this.#runs, (run, id) => (runId === null ? placeOf(run) === place : id === runId)) })
  }

  #change(change: Partial<Work>): void {
    // A part that the change leaves out keeps its map, so its identity tells readers that it is
    // the same.
    this.#runs = change.runs ?? this.#runs
    this.#requests = change.requests ?? this.#requests
    this.#publish({ runs: this.#runs, requests: this.#requests })
  }
}

const isLive = (status: RunStatus): status is LiveRun['state'] => status !== 'done' && status !== 'error' && status !== 'aborted'
/**
 * Runs of one Bot that have no conversation share a single place.
 */
const placeOf = ({ botId, conversationId = '' }: Pick<LiveRun, 'botId' | 'conversationId'>): string => `${botId} ${conversationId}`
const requestOf = ({ botId, runId, conversationId }: LiveRequest): LiveRequest => ({ botId, runId, conversationId })

function without<Value>(map: ReadonlyMap<string, Value>, isGone: (value: Value, key: string) => boolean): ReadonlyMap<string, Value> {
  const left = [...map].filter(([key, value]) => !isGone(value, key))
  // Returns the same map when nothing was removed, so unchanged content keeps its identity.
  return left.length === map.size ? map : new Map(left)
}
