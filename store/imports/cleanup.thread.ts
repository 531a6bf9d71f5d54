import { workerData } from 'node:worker_threads'

import { serveThread } from '#platform/base/thread.ts'

import { Database } from '../base/database.ts'
import { configureChatSearchRedactor } from '../search/redactor.ts'
import type { CleanupStep } from './cleanupStep.ts'
import { ImportReclamation } from './importReclamation.ts'

// Removes imports with a connection of its own, so that no chat waits for more than one short step.

const database = new Database(String(workerData), { timeout: 40 })
database.execute('PRAGMA synchronous = NORMAL; PRAGMA wal_autocheckpoint = 0; PRAGMA cache_size = -16384')
configureChatSearchRedactor(database)
const reclamation = new ImportReclamation(database)

/**
 * Moves the log into the database while others write, and has the next writer begin the log anew, or it would only grow. That
 * makes writers wait, but just for what came since the first step.
 */
const checkpoint = (): void => {
  try {
    database.get('PRAGMA wal_checkpoint(PASSIVE)')
    database.get('PRAGMA wal_checkpoint(RESTART)')
  } catch {
    // The next second tries again.
  }
}
const timer = setInterval(checkpoint, 1_000)

export const cleanup = serveThread({ run: (step: CleanupStep) => reclamation.run(step) }, () => {
  clearInterval(timer)
  checkpoint()
  database.close()
})
