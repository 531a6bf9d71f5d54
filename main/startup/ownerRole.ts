/*
 * Reserves the descriptor and loads the owner's code side by side, then starts the owner with
 * both. The prelaunched brain is passed along in the options and disposed of here once that start
 * has succeeded or failed.
 */
import { join } from 'node:path'

import type { PrelaunchedBrain } from '../brain/process/fork.ts'
import { desktopRegistrationSkipReason } from './registrationScope.ts'
import { reserveDescriptor } from './reservation.ts'
import type { RoleOptions } from './startMain.ts'

/** Starts the owner; its descriptor gets ready while its code still loads. Nobody types into an owner. */
export async function startOwner(options: RoleOptions & { prelaunchedBrain: PrelaunchedBrain | undefined }): Promise<() => number> {
  const { shell, dataDir, outputDir, version, dev, originalEnv, logger, timing, signal, prelaunchedBrain } = options
  const skipped = desktopRegistrationSkipReason({ dev, env: originalEnv })
  if (skipped) logger.info({ module: 'login-item', event: 'register_skipped', reason: skipped })
  // Not awaited yet, so that the reservation runs during the import below.
  const reserving = reserveDescriptor({ dataDir, version, writerLock: shell.app.hasLock, signal })
  try {
    const [{ startBackgroundOwner }, reservation] = await Promise.all([import('../owner/owner.ts'), reserving])
    timing.mark('owner_parallel_setup')
    const resourcesDir = join(outputDir, '..', '..', 'builtin')
    await startBackgroundOwner({ ...options, resourcesDir, reservation })
  } finally {
    prelaunchedBrain?.dispose()
  }
  // The caller expects the time of the last input; 0 stands for none.
  return () => 0
}
