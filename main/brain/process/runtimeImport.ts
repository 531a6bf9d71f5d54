import type { RuntimeModule } from './runtime.types.ts'

/** The runtime's code, loading since `startedAt`. */
export interface RuntimeImport {
  readonly startedAt: number
  readonly loaded: Promise<{ readonly module: RuntimeModule; readonly at: number }>
}

export function importRuntime(load: () => Promise<RuntimeModule>): RuntimeImport {
  const startedAt = performance.now()
  const loaded = load().then((module) => ({ module, at: performance.now() }))
  // A failure is met by whoever waits for the runtime, which may be later.
  loaded.catch(() => {})
  return { startedAt, loaded }
}
