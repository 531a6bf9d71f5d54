/*
 * Checks timings sent by the page and logs them with the process's age, until the first screen is
 * reported or the limit is reached.
 */
import * as z from 'zod'

import type { Logger } from '../log/logger.ts'

const TimingSchema = z.object({
  method: z.enum([
    'settings.get', 'bots.list', 'groups.list', 'sidebar.list', 'topics.list', 'chat.history', 'inbox.list', 'inbox.counts', 'cached_screen',
  ]),
  durationMs: z.number().min(0).max(120_000),
  ok: z.boolean(),
})

/**
 * Bounds what a page can write to the log in one run.
 */
const MAX_TIMINGS = 128

/** Logs how long the page waited for what its first screen shows, until that is there. */
export class StartupReports {
  readonly #logger: Logger
  #timings = 0
  #firstScreen = false

  constructor(logger: Logger) {
    this.#logger = logger
  }

  timing(value: unknown): void {
    if (this.#firstScreen || this.#timings >= MAX_TIMINGS) return
    const { data } = TimingSchema.safeParse(value)
    if (!data) return
    // Only valid timings count, so malformed ones don't use up the limit.
    this.#timings += 1
    this.#logger.info({
      module: 'startup',
      event: data.method === 'cached_screen' ? 'gui_cached_screen_ready' : 'first_screen_request',
      method: data.method,
      durationMs: Math.round(data.durationMs),
      ok: data.ok,
      sinceProcessMs: sinceProcessMs(),
    })
  }

  firstScreen(): void {
    if (this.#firstScreen) return
    // Ends the timings too: `timing` ignores whatever arrives after this.
    this.#firstScreen = true
    const endMs = sinceProcessMs()
    this.#logger.info({ module: 'startup', event: 'gui_first_screen_ready', totalMs: endMs, sinceProcessMs: endMs, startMs: 0, endMs })
  }
}

/**
 * performance.now() counts from the process's time origin, so no start time has to be stored.
 */
export const sinceProcessMs = (): number => Math.round(performance.now())
