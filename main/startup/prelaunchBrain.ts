import { type PrelaunchedBrain, prelaunchBrainProcess } from '../brain/process/fork.ts'
import type { RoleOptions } from './startMain.ts'

/** Lets the brain load its code while the owner still sets itself up. When that fails, the owner forks its brain later. */
export function prelaunchBrain(
  options: Pick<RoleOptions, 'shell' | 'dataDir' | 'outputDir' | 'originalEnv' | 'logger'>,
): PrelaunchedBrain | undefined {
  try {
    return prelaunchBrainProcess({ ...options, version: options.shell.app.version })
  } catch {
    options.logger.warn('Early brain fork unavailable; the owner will fork after setup')
    return undefined
  }
}
