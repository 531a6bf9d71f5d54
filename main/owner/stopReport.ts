/*
 * Logs the stages of the owner's ending, with one reason and times measured from the request.
 * requested() starts the clock, reached() logs and keeps each phase, and finished() writes them
 * all in one entry.
 */
import type { Logger } from '../log/logger.ts'
import { startupFailureCode } from '../startup/startupFailureCode.ts'

export type StopReason = 'app_quit' | 'gui_exit' | 'startup_no_client' | 'tray_quit' | 'stop_service' | 'startup_failed'

/** Tells the log why the owner ends, and when it has reached what. */
export class StopReport {
  readonly #logger: Logger
  readonly #phases: Record<string, number> = {}
  #requestedAt = 0
  #reason: StopReason | undefined

  constructor(logger: Logger) {
    this.#logger = logger
  }

  get reason(): StopReason | undefined {
    return this.#reason
  }

  /** The first reason stays. */
  because(reason: StopReason): void {
    this.#reason ??= reason
  }

  requested(failure: unknown): void {
    // Counts only if no reason was given before, so an earlier 'tray_quit' is kept.
    this.because('startup_failed')
    this.#requestedAt = performance.now()
    const entry = { module: 'startup', event: 'owner_stop_requested', reason: this.#reason }
    if (failure === undefined) this.#logger.info(entry)
    else this.#logger.error({ ...entry, failure: startupFailureCode(failure) })
  }

  reached(phase: string): void {
    const ms = Math.round(performance.now() - this.#requestedAt)
    // Measured from the request, not from the phase before. A phase reached twice keeps its later
    // time.
    this.#phases[phase] = ms
    this.#logger.info({ module: 'startup', event: 'owner_stop_phase', phase, ms })
  }

  finished(): void {
    this.reached('finished')
    this.#logger.info({ module: 'startup', event: 'owner_stop', reason: this.#reason, phases: this.#phases })
  }
}
