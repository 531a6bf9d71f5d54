import { parentPort, workerData } from 'node:worker_threads'

import * as z from 'zod'

import { Database } from '../base/database.ts'
import { configureChatSearchRedactor } from '../search/redactor.ts'
import { CleanupRequestSchema } from './cleanupRequest.ts'
import { ImportReclamation } from './importReclamation.ts'

// Runs as a thread: it removes imports with a connection of its own, so that no chat waits for more than one short step.

const port = parentPort
if (!port) throw new Error('import_cleanup_worker_missing_port')

const database = new Database(z.string().min(1).parse(workerData), { timeout: 40 })
database.execute('PRAGMA synchronous = NORMAL; PRAGMA wal_autocheckpoint = 0; PRAGMA cache_size = -16384')
configureChatSearchRedactor(database)
const reclamation = new ImportReclamation(database)

/** Never waits for readers or writers; what it leaves in the log, the next one takes. */
const checkpoint = (): void => {
  try {
    database.get('PRAGMA wal_checkpoint(PASSIVE)')
  } catch {
    // The next second tries again.
  }
}
const timer = setInterval(checkpoint, 1_000)

port.on('message', (message: unknown) => {
  const request = CleanupRequestSchema.parse(message)
  if (request.kind !== 'close') {
    port.postMessage(reclamation.run(request))
    return
  }
  clearInterval(timer)
  checkpoint()
  database.close()
  port.close()
})
