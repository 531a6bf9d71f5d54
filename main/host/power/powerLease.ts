/*
 * Turns requests to stay awake into at most one suspend blocker. Requests, changes of supply, the
 * timer and the end of a launch all lead to #reconcile, which holds the lease against its deadline
 * and the supply and then takes or releases the blocker. Each result goes through #publish, which
 * reports only a status that differs from the last. begin() must come before request(), and after
 * end() requests are refused until the next begin().
 */
import { KeepAwakeRequestSchema, type KeepAwakeLease, type KeepAwakeRequest, type KeepAwakeStatus, type PowerSupply } from '#contract/routines/power.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { ShellPower } from '#platform/shell/api.ts'

/** How long runs that only wait may keep the computer awake. */
export const DEFAULT_WAITING_LIMIT_MS = 1_800_000

export interface PowerLeaseOptions {
  readonly blocker: Pick<ShellPower, 'startBlocker' | 'stopBlocker'>
  /**
   * Runs in the middle of the call that changed the status, so before request() has returned its
   * answer.
   */
  changed?(status: KeepAwakeStatus): void
  warn(): void
}

interface Lease {
  readonly request: KeepAwakeRequest
  /**
   * Wall clock time, used only for the answer to the brain; expiry itself goes by the deadline.
   */
  readonly expiresAt: number
  /** The same moment on the clock that no one sets. */
  readonly deadline: number
}

/** Keeps the computer awake for one launch of the brain, never longer than the brain has asked for. */
export class PowerLease {
  readonly #options: PowerLeaseOptions
  #epoch = 0
  #active = false
  #supply: PowerSupply = 'unknown'
  #blocker: number | undefined
  /**
   * Set while a blocker that could not be stopped is still held; #blocker then keeps its id for
   * the next attempt.
   */
  #releaseFailed = false
  #lease: Lease | undefined
  #timer: NodeJS.Timeout | undefined
  /**
   * Start of an unbroken row of waiting requests. It outlives an expired lease, so asking again
   * does not start the limit afresh.
   */
  #waitingSince: number | undefined
  #waitingLimitMs = DEFAULT_WAITING_LIMIT_MS
  #status: KeepAwakeStatus = 'off'

  constructor(options: PowerLeaseOptions) {
    this.#options = options
  }

  get status(): KeepAwakeStatus {
    return this.#status
  }

  /** From now on the lease belongs to this launch. */
  begin(epoch: number): void {
    // Drops the lease and the waiting time of the launch before, so that the new one inherits
    // neither.
    this.end()
    this.#epoch = epoch
    this.#active = true
  }

  end(): void {
    this.#active = false
    this.#drop()
  }

  waitingLimit(ms: number): void {
    // Counts from the next request on; a lease already granted keeps its deadline.
    this.#waitingLimitMs = ms
  }

  supply(supply: PowerSupply): void {
    this.#supply = supply
    this.#reconcile()
  }

  request(epoch: number, raw: KeepAwakeRequest): KeepAwakeLease {
    if (!this.#active || epoch !== this.#epoch) throw staleEpoch()
    const request = KeepAwakeRequestSchema.parse(raw)
    if (request.mode === 'never' || request.reason === 'none') this.#drop()
    else {
      const now = performance.now()
      if (request.reason === 'waiting') this.#waitingSince ??= now
      else this.#waitingSince = undefined
      const left = this.#waitingSince === undefined ? Infinity : this.#waitingSince + this.#waitingLimitMs - now
      // With a limit of 30 minutes and 25 of them spent waiting, a request for 10 gets 5. Past the
      // limit the remainder is negative and becomes 0, and #reconcile then drops the lease at
      // once.
      const granted = Math.max(0, Math.min(request.leaseMs, left))
      this.#lease = { request, expiresAt: Date.now() + granted, deadline: now + granted }
      this.#reconcile()
    }
    const { leaseId } = request
    // A lease that waits for mains power is kept but answered as "off", without an expiry.
    return this.#status === 'requested' && this.#lease
      ? { status: 'requested', leaseId, expiresAt: new Date(this.#lease.expiresAt).toISOString() }
      : { status: this.#status === 'requested' ? 'off' : this.#status, leaseId, expiresAt: null }
  }

  #drop(): void {
    this.#lease = undefined
    this.#waitingSince = undefined
    this.#reconcile()
  }

  /** Brings the system's blocker in line with the lease. */
  #reconcile(): void {
    clearTimeout(this.#timer)
    const left = (this.#lease?.deadline ?? 0) - performance.now()
    if (!this.#lease || left <= 0) {
      this.#lease = undefined
      this.#release()
      return
    }
    // Set before the blocker is touched, so that a lease without a blocker, or with one that is
    // stuck, still runs out.
    this.#timer = setTimeout(() => this.#reconcile(), left)
    // A stuck blocker has to go first: #take would find its id, do nothing and leave the status at
    // "unsupported".
    if (this.#releaseFailed && !this.#release()) return
    if (this.#lease.request.mode === 'on_ac' && this.#supply !== 'ac') this.#release()
    else this.#take()
  }

  #take(): void {
    // A renewed lease keeps the blocker it has; only the timer has moved.
    if (this.#blocker !== undefined) return
    try {
      this.#blocker = this.#options.blocker.startBlocker('suspend')
      this.#publish('requested')
    } catch {
      // No id was stored, so the next reconcile of a valid lease tries to start one again.
      this.#publish('unsupported')
      this.#options.warn()
    }
  }

  /** False when the system refused; the next change tries again. */
  #release(): boolean {
    if (this.#blocker !== undefined) {
      try {
        this.#options.blocker.stopBlocker(this.#blocker)
      } catch {
        this.#releaseFailed = true
        this.#publish('unsupported')
        this.#options.warn()
        return false
      }
    }
    this.#blocker = undefined
    this.#releaseFailed = false
    this.#publish('off')
    return true
  }

  #publish(status: KeepAwakeStatus): void {
    if (status === this.#status) return
    this.#status = status
    this.#options.changed?.(status)
  }
}

/** Refuses a brain that has been replaced. */
export const staleEpoch = (): RpcError => new RpcError(RpcErrorCodes.closed, 'stale_brain_epoch')
