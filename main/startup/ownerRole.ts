import { join } from 'node:path'

import { type PrelaunchedBrain, prelaunchBrainProcess } from '../brain/process/fork.ts'
import { desktopRegistrationSkipReason } from './registrationScope.ts'
import { reserveDescriptor } from './reservation.ts'
import type { RoleOptions } from './startMain.ts'

/** Starts the owner; brain and descriptor get ready while its code still loads. Nobody types into an owner. */
export async function startOwner(options: RoleOptions): Promise<() => number> {
  const { shell, dataDir, outputDir, version, dev, originalEnv, logger, timing, signal } = options
  const skipped = desktopRegistrationSkipReason({ dev, env: originalEnv })
  if (skipped) logger.info({ module: 'login-item', event: 'register_skipped', reason: skipped })
  const prelaunchedBrain = prelaunchBrain(options)
  const reserving = reserveDescriptor({ dataDir, version, writerLock: shell.app.hasLock, signal })
  try {
    const [{ startBackgroundOwner }, reservation] = await Promise.all([import('../owner/owner.ts'), reserving])
    timing.mark('owner_parallel_setup')
    const resourcesDir = join(outputDir, '..', '..', 'builtin')
    await startBackgroundOwner({ ...options, resourcesDir, ...(prelaunchedBrain && { prelaunchedBrain }), reservation })
  } finally {
    prelaunchedBrain?.dispose()
  }
  return () => 0
}

/** Nothing is lost when it fails: the owner forks its brain itself then. */
function prelaunchBrain({ shell, dataDir, outputDir, originalEnv, logger }: RoleOptions): PrelaunchedBrain | undefined {
  try {
    return prelaunchBrainProcess({ shell, dataDir, outputDir, originalEnv, logger, version: shell.app.version })
  } catch {
    logger.warn('Early brain fork unavailable; the owner will fork after setup')
    return undefined
  }
}
