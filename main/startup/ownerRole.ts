import { join } from 'node:path'

import { prelaunchBrainProcess } from '../brain/process/fork.ts'
import { reserveDescriptor } from './reservation.ts'
import type { RoleOptions } from './startMain.ts'

/** Starts the owner; brain and descriptor get ready while its code still loads. Nobody types into an owner. */
export async function startOwner(options: RoleOptions): Promise<() => number> {
  const { shell, dataDir, outputDir, version, originalEnv, logger, timing, signal } = options
  const prelaunchedBrain = prelaunchBrainProcess({ shell, dataDir, outputDir, originalEnv, logger, version: shell.app.version })
  const reservation = reserveDescriptor({ dataDir, version, writerLock: shell.app.hasLock, signal })
  try {
    const [{ startBackgroundOwner }] = await Promise.all([import('../owner/owner.ts'), reservation])
    timing.mark('owner_parallel_setup')
    const resourcesDir = join(outputDir, '..', '..', 'builtin')
    await startBackgroundOwner({ ...options, resourcesDir, prelaunchedBrain, reservation: await reservation })
  } finally {
    prelaunchedBrain.dispose()
  }
  return () => 0
}
