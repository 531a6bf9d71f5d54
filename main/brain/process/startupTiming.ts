import type { CompileCacheStatus } from '../../startup/compileCache.ts'

/** How the time from the process's start to its bootstrap was spent, in milliseconds since the process began. */
export interface StartupTiming {
  readonly cache: { readonly status: CompileCacheStatus; readonly durationMs: number; readonly location?: CompileCacheLocation }
  readonly stages: {
    readonly processStartupMs: number
    readonly bootstrapWaitMs: number
    readonly bootstrapLoadMs: number
    readonly entryImportMs: number
    readonly importedAtMs: number
  }
  readonly bootstrapAtMs: number
}

export interface CompileCacheLocation {
  readonly root: string
  /** Names the running build: caches of others are removed. */
  readonly key: string
}

/** As they are logged. */
export function roundedTimes(times: Readonly<Record<string, number>>): Record<string, number> {
  return Object.fromEntries(Object.entries(times).map(([name, ms]) => [name, Math.round(ms)]))
}
