import { flushCompileCache } from 'node:module'

import type { Logger } from '../../log/logger.ts'
import { pruneCompileCache } from '../../startup/compileCache.ts'
import type { BrainRuntime } from './runtime.types.ts'
import type { CompileCacheLocation } from './startupTiming.ts'

const FIRST_CHECK_MS = 30_000
const CACHE_FLUSH_QUIET_MS = 5_000
const CACHE_FLUSH_MAX_WAIT_MS = 600_000

/** Writes the compiled code to the disk once the brain has nothing to do, or after ten minutes; gives how to call it off. */
export function scheduleCacheFlush(runtime: BrainRuntime, location: CompileCacheLocation | undefined, logger: Logger): () => void {
  const start = performance.now()
  const check = (): void => {
    const quiet = runtime.quietForMs()
    if (quiet >= CACHE_FLUSH_QUIET_MS || performance.now() - start >= CACHE_FLUSH_MAX_WAIT_MS) void flush(runtime, location, logger)
    else timer = setTimeout(check, CACHE_FLUSH_QUIET_MS - quiet + 250).unref()
  }
  let timer = setTimeout(check, FIRST_CHECK_MS).unref()
  return () => clearTimeout(timer)
}

async function flush(runtime: BrainRuntime, location: CompileCacheLocation | undefined, logger: Logger): Promise<void> {
  runtime.markPhase('compile_cache.flush')
  const start = performance.now()
  try {
    flushCompileCache()
    logger.info({ module: 'startup', event: 'compile_cache_flushed', durationMs: Math.round(performance.now() - start) })
  } catch {
    logger.warn({ module: 'startup', event: 'compile_cache_flush_failed' })
  }
  if (location && !await pruneCompileCache(location.root, location.key)) {
    logger.warn({ module: 'startup', event: 'compile_cache_cleanup_failed' })
  }
}
