/*
 * Holds one list of background commands, running or ended, and words their duration, place and
 * ending. Starting it subscribes to changes and loads a page. A change corrects a row that is
 * shown at once, while a command that newly belongs here leads to a delayed load, because the
 * event lacks what a full row has.
 */
import type { BackgroundCommand, BackgroundCommandRecord } from '#contract/execution/backgroundCommand.ts'
import type { Translator } from '#contract/text/translator.ts'

import type { BrainPeer } from '../base/rpc.ts'
import { Store } from '../base/stores/store.ts'
import { safeAuditText } from '../wording/audit/safeText.ts'

const PAGE = 50
const LIMIT_MS = 30_000
const QUIET_MS = 250

export interface ServicesScope {
  botId?: string | undefined
  groupId?: string | undefined
  from?: string | undefined
}

export interface ServicesState {
  rows: readonly BackgroundCommandRecord[]
  loading: boolean
  error: boolean
  more: boolean
}

/** Commands in the background that run, or those that have ended, whoever started them. */
export class ServicesList extends Store<ServicesState> {
  readonly #peer: BrainPeer
  readonly #scope: ServicesScope
  readonly #state: 'running' | 'ended'
  #over = new AbortController()
  #timer: number | undefined
  /** Only the latest reading counts. */
  #reading = 0

  constructor(peer: BrainPeer, scope: ServicesScope, state: 'running' | 'ended') {
    super({ rows: [], loading: true, error: false, more: false })
    this.#peer = peer
    this.#scope = scope
    this.#state = state
  }

  readonly start = (): (() => void) => {
    this.#over = new AbortController()
    // Subscribed before the first load, so a change during that load is not missed.
    const unsubscribe = this.#peer.on('backgroundCommands.changed', (command) => this.take(command))
    void this.load()
    return () => {
      this.#over.abort()
      clearTimeout(this.#timer)
      this.#timer = undefined
      unsubscribe()
    }
  }

  /** Reads the beginning anew, as far as it is shown, or goes on after its end. */
  readonly load = async (isMore = false): Promise<void> => {
    const { signal } = this.#over
    // A newer load makes older ones void: if a reload starts while a further page is on its way,
    // that page is dropped when it arrives, and so is its error.
    const reading = ++this.#reading
    const { rows } = this.getSnapshot()
    const last = isMore ? rows.at(-1)?.id : undefined
    const { botId, groupId, from } = this.#scope
    this.patch({ loading: true, error: false })
    try {
      const query = { state: this.#state, limit: PAGE, ...(botId && { botId }), ...(groupId && { groupId }), ...(from && { from }), ...(last && { before: last }) }
      const page = await this.#peer.call('backgroundCommands.page', query, { signal, timeoutMs: LIMIT_MS })
      if (signal.aborted || reading !== this.#reading) return
      const ids = new Set(page.map(({ id }) => id))
      // A row that comes again in the further page leaves its old position, so no id appears
      // twice. A full page of 50 is taken to mean that more may follow; if none do, the next page
      // is empty and clears the flag.
      this.patch({ rows: isMore ? [...rows.filter(({ id }) => !ids.has(id)), ...page] : page, more: page.length === PAGE, loading: false })
    } catch {
      if (!signal.aborted && reading === this.#reading) this.patch({ loading: false, error: true })
    }
  }

  /** What changed of a command is known at once; which commands there are is asked for a moment later. */
  readonly take = (command: BackgroundCommand): void => {
    const { botId, groupId } = this.#scope
    if ((botId && command.botId !== botId) || (groupId && command.groupId !== groupId)) return
    const { rows } = this.getSnapshot()
    const isHere = rows.some(({ id }) => id === command.id)
    // Any status but 'running' counts as ended, so a command that exits leaves the running list
    // and belongs to the ended one.
    const belongs = (command.status === 'running') === (this.#state === 'running')
    // The event carries no place, so the row's own is kept.
    if (isHere) this.patch({ rows: belongs ? rows.map((row) => (row.id === command.id ? { ...command, place: row.place } : row)) : rows.filter(({ id }) => id !== command.id) })
    // A command that is not shown yet cannot be added from the event alone; the load brings its
    // place and its position.
    if (!belongs || isHere) return
    // Changes within the same 250 ms share one load.
    this.#timer ??= window.setTimeout(() => {
      this.#timer = undefined
      void this.load()
    }, QUIET_MS)
  }
}

export function serviceDuration(milliseconds: number, t: Translator): string {
  // A negative span counts as zero. 59,999 ms is still below a minute, while 3,725,000 ms gives 62
  // minutes, told as 1 hour and 2 minutes.
  const minutes = Math.floor(Math.max(0, milliseconds) / 60_000)
  if (minutes < 1) return t('backgroundLog.duration.short')
  if (minutes < 60) return t('backgroundLog.duration.minutes', { minutes })
  return t('backgroundLog.duration.hours', { hours: Math.floor(minutes / 60), minutes: minutes % 60 })
}

export function placeLabel({ place }: BackgroundCommandRecord, t: Translator): string {
  if (!place) return t('backgroundLog.place.gone')
  // With || an empty name is replaced by the untitled label as well, not just a missing one.
  const named = (name: string | null): string => safeAuditText(name ?? '') || t('backgroundLog.place.untitled')
  return place.kind === 'thread' ? `${named(place.groupName)} · ${named(place.title)}` : named(place.title)
}

/** Why a command ended, and who had it stopped. */
export function serviceEnding({ status, stopReason, exitCode }: BackgroundCommand, botName: string, t: Translator): string {
  if (status === 'exited') return t('backgroundLog.reason.exited', { code: exitCode ?? '?' })
  if (status !== 'stopped') return t('backgroundLog.reason.failed')
  // A stop without a recorded reason is told as the user's.
  const reason = stopReason ?? 'user'
  if (reason === 'user') return t('backgroundLog.stoppedBy', { by: t('backgroundLog.by.user') })
  // Every reason but 'user' and 'bot' is put down to the system, and the reason itself is added
  // after the name.
  const by = reason === 'bot' ? botName : t('backgroundLog.by.system')
  return `${t('backgroundLog.stoppedBy', { by })} · ${t(`backgroundLog.reason.${reason}`)}`
}
