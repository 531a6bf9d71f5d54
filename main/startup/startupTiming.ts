import type { Logger } from '../log/logger.ts'

/** How long each phase of a start took, in whole milliseconds since the process started. */
export interface StartupTiming {
  /** Ends a phase that began with the last mark. */
  mark: (name: string, at?: number) => void
  report: (logger: Logger, event: string) => void
}

export function createMainStartupTiming(): StartupTiming {
  const phases: Record<string, number> = {}
  const intervals: { name: string; startMs: number; endMs: number }[] = []
  let last = 0
  return {
    mark(name, at = performance.now()) {
      const key = /^[a-z][a-z0-9_.-]{0,63}$/.test(name) ? name : 'invalid'
      phases[key] = (phases[key] ?? 0) + Math.round(at - last)
      intervals.push({ name: key, startMs: Math.round(last), endMs: Math.round(at) })
      last = at
    },
    report(logger, event) {
      const now = Math.round(performance.now())
      logger.info({ module: 'startup', event, platform: process.platform, totalMs: now, sinceProcessMs: now, phases, intervals })
    },
  }
}
