/*
 * Decides when the brain process may end and when it must be back. A timer alternates between two
 * jobs: while the brain works it tries to let it sleep, and in standby or after a failure it waits
 * for the time to wake it. Sleeping and waking both go through #run(), so they never overlap.
 * Whatever needs the brain raises #revision and aborts the attempt under way, which then either
 * resumes the brain or, if that has already committed, ends it and wakes a new one. After
 * requestStop() no phase is published any more.
 */
import { isDeepStrictEqual } from 'node:util'

import type { BrainWakeReason, WakePlan } from '#contract/brain/wake.ts'

import type { BrainWakeBridge } from '../../host/supervision/brainWakeBridge.ts'
import { type FolderWatches, watchFolders } from './folderWatches.ts'

export type StandbyPhase = 'working' | 'preparing' | 'prepared' | 'standby' | 'waking' | 'unavailable'
export type WakeReason = Exclude<BrainWakeReason, 'cancel'>

export interface StandbyOptions {
  /** Aborts when the owner is asked to stop. */
  signal: AbortSignal
  /** Whether nothing but the brain itself needs the brain now. */
  eligible: () => boolean
  /** The brain's say in its own sleep; nothing while there is no brain. */
  brain: () => Pick<BrainWakeBridge, 'report' | 'prepare' | 'commit' | 'resume'> | undefined
  /** Resolves when the brain is ready. */
  launch: () => Promise<void>
  /** Resolves when the brain has certainly ended. */
  retire: () => Promise<void>
  changed: (phase: StandbyPhase) => void
  failed: () => void
}

const ATTEMPT_EVERY_MS = 30_000
const ATTEMPT_MS = 90_000
const SHORTEST_STANDBY_MS = 1000
/**
 * The wait doubles with each failure in a row: 5 s, 10 s, 20 s and so on. The tenth would give
 * 2560 s and is held to the 1800 s below.
 */
const FIRST_RETRY_MS = 5000
const LONGEST_RETRY_MS = 1_800_000

/**
 * Ends the brain while nothing needs it, and starts it again when something does. It does one thing at a time; whatever
 * asks for the brain meanwhile makes an attempt to let it sleep give up.
 */
export class StandbyOwner {
  readonly #options: StandbyOptions
  #phase: StandbyPhase = 'working'
  #started = false
  #closed = false
  /** Raised with everything that needs the brain. */
  #revision = 0
  #operation: Promise<void> | undefined
  #waking: Promise<void> | undefined
  /**
   * Asks for one more wake once the present operation is over, for needs that arise too late for
   * it to notice.
   */
  #wakePending = false
  #attempt: AbortController | undefined
  #watches: FolderWatches | undefined
  #plan: WakePlan | undefined
  #failures = 0
  #retryAt = 0
  #timer: NodeJS.Timeout | undefined

  constructor(options: StandbyOptions) {
    this.#options = options
  }

  get phase(): StandbyPhase {
    return this.#phase
  }

  /** Lets the brain sleep from now on. */
  start(): void {
    this.#started = true
    this.#arm()
  }

  /** Resolves when the brain works. Those who ask together wait for the same wake. */
  wake(reason: WakeReason): Promise<void> {
    if (this.#closed) return Promise.reject(new Error('background_owner_stopping'))
    const isUrgent = reason === 'gui' || reason === 'host'
    // People and requests are not made to wait out the delay after a failure; other reasons are,
    // and the timer is set again for them.
    if (this.#phase === 'unavailable' && !isUrgent && Date.now() < this.#retryAt) {
      this.#arm()
      return Promise.reject(new Error('background_wake_backoff'))
    }
    // Comes before the wait for the operation, so that an attempt to sleep gives up early instead
    // of running to its end.
    this.#needBrain()
    if (this.#operation) this.#wakePending = true
    // #waking is cleared first, because #wakeIfPending() does nothing while a wake is on record.
    this.#waking ??= this.#wake(reason).finally(() => {
      this.#waking = undefined
      this.#wakeIfPending()
    })
    return this.#waking
  }

  /** The brain has failed by itself. */
  unavailable(): void {
    // A wake under way fails by itself.
    if (this.#closed || this.#phase === 'waking') return
    // Any attempt to sleep is aborted too. If an operation is running, its end sets the timer, so
    // it is set here only when there is none.
    this.#needBrain()
    this.#fail()
    if (!this.#operation) this.#arm()
  }

  /**
   * #closed is set first, so that what the abort brings about can neither publish a phase nor set
   * the timer again.
   */
  requestStop(): void {
    this.#closed = true
    this.#needBrain()
    this.#dropWatches()
  }

  /** Resolves when the brain has certainly ended. */
  async stop(): Promise<void> {
    this.requestStop()
    // The operation and the wake are waited for before retire(), so that a launch still under way
    // cannot bring up a brain after it. Their failures do not matter here.
    await this.#operation?.catch(() => {})
    await this.#waking?.catch(() => {})
    await this.#options.retire()
  }

  #needBrain(): void {
    this.#revision++
    this.#attempt?.abort()
    clearTimeout(this.#timer)
  }

  async #wake(reason: WakeReason): Promise<void> {
    await this.#operation?.catch(() => {})
    // Asked again, as the owner may have been stopped while this waited.
    if (this.#closed) throw new Error('background_owner_stopping')
    this.#wakePending = false
    await this.#run(() => this.#bringBack(reason))
  }

  #wakeIfPending(): boolean {
    if (this.#closed || !this.#wakePending || this.#waking) return false
    this.#wakePending = false
    // As 'timer' is not urgent, a repeated wake after a failure is held back by the delay instead
    // of looping.
    this.#wakeUnasked('timer')
    return true
  }

  /** Its failure is told already, and tried again later. */
  #wakeUnasked(reason: WakeReason): void {
    this.wake(reason).catch(() => {})
  }

  #run(action: () => Promise<void>): Promise<void> {
    // Cleared before the follow-up, so that a wake started there does not take this finished
    // operation for a running one and mark itself pending.
    this.#operation ??= action().finally(() => {
      this.#operation = undefined
      if (!this.#wakeIfPending()) this.#arm()
    })
    return this.#operation
  }

  #arm(): void {
    clearTimeout(this.#timer)
    if (this.#closed || !this.#started) return
    const wait = this.#phase === 'standby' ? this.#wakeAt() - Date.now() : ATTEMPT_EVERY_MS
    // Long waits are cut into steps of 30 s, and #tick() compares with the clock each time. With
    // 65 s to go it sets 30 s; with nothing planned the wait is Infinity and also becomes 30 s; a
    // time already past becomes 1 s.
    this.#timer = setTimeout(() => this.#tick(), Math.min(Math.max(wait, SHORTEST_STANDBY_MS), ATTEMPT_EVERY_MS))
    // The timer alone does not keep the process alive.
    this.#timer.unref()
  }

  #tick(): void {
    if (this.#closed || this.#operation) return
    if (this.#phase !== 'standby' && this.#phase !== 'unavailable') void this.#run(() => this.#letSleep())
    else if (Date.now() >= (this.#phase === 'standby' ? this.#wakeAt() : this.#retryAt)) this.#wakeUnasked('timer')
    else this.#arm()
  }

  #wakeAt(): number {
    const { nextAt = null, checksAt = null, pollAt = null } = this.#plan ?? {}
    const times = [nextAt, checksAt, pollAt].flatMap((time) => (time === null ? [] : [Date.parse(time)]))
    // The earliest of the planned times and the watches' own polling time, or Infinity if there is
    // none.
    return Math.min(...times, this.#watches?.pollAt ?? Infinity)
  }

  async #bringBack(reason: WakeReason): Promise<void> {
    const { brain, retire, signal } = this.#options
    try {
      const running = brain()
      // In standby the brain has been retired, so only a launch can help.
      if (!running || this.#phase === 'standby') return await this.#launch()
      if (this.#phase === 'working') return
      // A committed brain is not resumed but replaced. After a failure it is replaced as well,
      // without being asked for its phase.
      const committed = this.#phase === 'unavailable' || (await running.report(signal)).report.phase === 'committed'
      if (committed) {
        await retire()
        return await this.#launch()
      }
      await running.resume(reason, signal)
      this.#dropWatches()
      this.#publish('working')
    } catch (error) {
      // The failure is recorded for the timer and also passed on, so that those waiting for the
      // wake hear of it.
      if (!this.#closed) this.#fail()
      throw error
    }
  }

  async #launch(): Promise<void> {
    this.#publish('waking')
    await this.#options.launch()
    if (this.#closed) return
    // One success ends the row of failures, so the next failure waits 5 s again.
    this.#failures = 0
    this.#retryAt = 0
    this.#plan = undefined
    this.#dropWatches()
    this.#publish('working')
  }

  async #letSleep(): Promise<void> {
    const { eligible, retire, signal: stopping } = this.#options
    const brain = this.#options.brain()
    if (this.#closed || !brain || !eligible()) return
    // Kept for comparison: if #revision differs later, something has needed the brain meanwhile,
    // even if eligible() holds again.
    const revision = this.#revision
    const isUnneeded = (): boolean => revision === this.#revision && eligible()
    const assertUnneeded = (): void => {
      if (!isUnneeded()) throw new Error('background_sleep_stale')
    }
    const attempt = new AbortController()
    this.#attempt = attempt
    const signal = AbortSignal.any([stopping, attempt.signal, AbortSignal.timeout(ATTEMPT_MS)])
    try {
      const { report } = await brain.report(signal)
      // Nothing has been published or prepared so far, so leaving here needs no undoing; the timer
      // tries again in 30 s.
      if (!report.canSleep || !report.plan || !isUnneeded()) return
      this.#publish('preparing')
      // The watches start before the brain prepares, so a change from here on calls wake() and
      // makes this attempt stale.
      const watches = await watchFolders(report.plan.folders, signal, () => this.#wakeUnasked('folder'))
      this.#watches = watches
      const { ticket, report: prepared } = await brain.prepare(report.plan, signal)
      assertUnneeded()
      // The brain may have planned anew since its report. Other times are accepted, but other
      // folders are not, as the watches were set for the earlier list.
      const isSamePlan = prepared.phase === 'prepared' && isDeepStrictEqual(prepared.plan?.folders, report.plan.folders)
      if (!ticket || !prepared.plan || !isSamePlan) throw new Error('background_sleep_stale')
      // Checked once more right before the commit, as a folder may have been replaced or a watch
      // may have failed while the brain prepared.
      await watches.verify()
      assertUnneeded()
      this.#plan = prepared.plan
      this.#publish('prepared')
      const { committed, report: last } = await brain.commit(ticket, signal)
      if (!committed || last.phase !== 'committed') throw new Error('background_sleep_not_committed')
      await retire()
      if (this.#closed) return
      this.#publish('standby')
      // A need that arose during retire() came too late to keep the brain, so it is woken again as
      // soon as this operation ends.
      if (!isUnneeded()) this.#wakePending = true
    } catch {
      this.#dropWatches()
      if (!this.#closed) await this.#stayAwake(brain)
    } finally {
      this.#attempt = undefined
      // Also covers the early returns. Only standby keeps its watches, which are to wake the
      // brain.
      if (this.#phase !== 'standby') this.#dropWatches()
    }
  }

  /** After an attempt in vain, the brain alone knows how far it has gone. */
  async #stayAwake(brain: NonNullable<ReturnType<StandbyOptions['brain']>>): Promise<void> {
    // This is the owner's signal, not the attempt's, which may be aborted already and would make
    // these calls fail.
    const { signal, retire } = this.#options
    try {
      const { report } = await brain.report(signal)
      if (report.phase === 'committed') {
        await retire()
        if (this.#closed) return
        this.#publish('standby')
        // The attempt failed, yet the brain had committed, so it is ended properly and then
        // brought back at once.
        this.#wakePending = true
      } else {
        await brain.resume('cancel', signal)
        this.#publish('working')
      }
    } catch {
      if (!this.#closed) this.#fail()
    }
  }

  #fail(): void {
    // Uses the count before it is raised, so the first failure gives 5000 * 2 ** 0, or 5 s.
    this.#retryAt = Date.now() + Math.min(FIRST_RETRY_MS * 2 ** this.#failures, LONGEST_RETRY_MS)
    this.#failures = Math.min(this.#failures + 1, 9)
    this.#publish('unavailable')
    this.#options.failed()
  }

  #publish(phase: StandbyPhase): void {
    if (this.#closed) return
    this.#phase = phase
    this.#options.changed(phase)
  }

  #dropWatches(): void {
    this.#watches?.close()
    this.#watches = undefined
  }
}
