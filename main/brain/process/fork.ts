import { join } from 'node:path'

import type { Shell, ShellChild } from '#platform/shell/api.ts'

import type { Logger } from '../../log/logger.ts'
import { deleteVariables, sanitizeBrainEnv } from './environment.ts'

export interface ForkBrainOptions {
  readonly shell: Pick<Shell, 'fork'>
  /** The environment that the owner started with. */
  readonly originalEnv: NodeJS.ProcessEnv
  readonly dataDir: string
  /** The folder of the programs' entry modules. */
  readonly outputDir: string
  readonly logger: Logger
}

export interface ForkedBrain {
  readonly child: ShellChild
  /** When it was forked, on the monotonic clock. */
  readonly at: number
}

export function forkBrainProcess({ shell, originalEnv, outputDir, logger }: ForkBrainOptions): ForkedBrain {
  const env = { ...originalEnv }
  sanitizeBrainEnv(env)
  deleteVariables(env, ['VESKBOT_TRUSTED_ROUTINE_TEST', 'NODE_COMPILE_CACHE'])
  const at = performance.now()
  const child = shell.fork({ entry: join(outputDir, 'brain.js'), env, name: 'Vesk Bot Brain' })
  const unsubscribe = child.onSpawn(() => {
    unsubscribe()
    logger.info({
      module: 'startup',
      event: 'brain_process_spawned',
      forkAtMs: Math.round(at),
      forkToSpawnMs: Math.round(performance.now() - at),
      sinceProcessMs: Math.round(process.uptime() * 1000),
    })
  })
  return { child, at }
}

/** A brain that loads its code while the owner still sets itself up. */
export interface PrelaunchedBrain {
  /** Hands the brain over, once; nothing when it has ended meanwhile. */
  take(): ForkedBrain | undefined
  /** Ends a brain that nobody took. */
  dispose(): void
}

export function prelaunchBrainProcess(options: ForkBrainOptions & { readonly version?: string }): PrelaunchedBrain {
  const { dataDir, version, logger } = options
  const brain = forkBrainProcess(options)
  const { child } = brain
  let owned = true
  const release = (): boolean => {
    const was = owned
    owned = false
    endExit()
    endError()
    return was
  }
  const endExit = child.onExit(() => void release())
  const endError = child.onError(() => {
    logger.warn('Unbootstrapped brain process failed')
    try {
      child.kill()
    } catch {
      logger.warn('Unbootstrapped brain process stop unavailable')
    }
  })
  if (version !== undefined) {
    try {
      child.post({ type: 'prepare', dataDir, version })
    } catch {
      child.kill()
      throw new Error('brain_prelaunch_message_unavailable')
    }
  }
  return {
    take: () => release() ? brain : undefined,
    dispose() {
      if (release()) child.kill()
    },
  }
}
