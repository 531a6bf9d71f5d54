/*
 * Waits for the runtime to fall quiet, then has Node write its compile cache to the disk and
 * prunes the cache folder.
 */
import { flushCompileCache } from 'node:module'

import type { Logger } from '../../log/logger.ts'
import { pruneCompileCache } from '../../startup/compileCache.ts'
import { whenQuiet } from '../../startup/whenQuiet.ts'
import type { BrainRuntime } from './runtime.types.ts'
import type { CompileCacheLocation } from './startupTiming.ts'

/** Writes the compiled code to the disk once the brain has nothing to do; gives how to call it off. */
export const scheduleCacheFlush = (
  runtime: BrainRuntime,
  location: CompileCacheLocation | undefined,
  logger: Logger,
): (() => void) => whenQuiet(() => runtime.quietForMs(), () => void flush(runtime, location, logger))

/**
 * The flush itself is synchronous and holds up the event loop for the logged duration, which is
 * why it waits for a quiet moment.
 */
async function flush(runtime: BrainRuntime, location: CompileCacheLocation | undefined, logger: Logger): Promise<void> {
  runtime.markPhase('compile_cache.flush')
  const start = performance.now()
  try {
    flushCompileCache()
    logger.info({ module: 'startup', event: 'compile_cache_flushed', durationMs: Math.round(performance.now() - start) })
  } catch {
    // A failed flush is only logged, and the pruning below still runs.
    logger.warn({ module: 'startup', event: 'compile_cache_flush_failed' })
  }
  // Without a location there is no folder to prune, and that doesn't count as a failure.
  if (location && !await pruneCompileCache(location.root, location.key)) {
    logger.warn({ module: 'startup', event: 'compile_cache_cleanup_failed' })
  }
}
