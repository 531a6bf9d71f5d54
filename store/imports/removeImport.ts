import { sleep } from '#platform/base/wait.ts'

import { ChatSearchIndex } from '../search/chatSearchIndex.ts'
import type { Store } from '../store.ts'
import type { CleanupResult, CleanupStep } from './cleanupStep.ts'
import type { CleanupThread } from './cleanupThread.ts'

const busyPauseMs = 50

/** Deletes the agent's files that only the import needed. One that is gone already is no fault: a removal may be taken up again. */
export interface ImportFiles {
  removeSessions(files: readonly { file: string; botId: string }[]): Promise<void>
}

type Answer<Kind> = Extract<CleanupResult, { kind: Kind }>

/**
 * Removes an import that is being undone or discarded, with its files. Can be cut off anywhere and begun anew. Each step
 * is asked for by the thread that also writes the chats, so while a chat writes, the clean-up asks for nothing.
 */
export async function removeImport(store: Store, thread: CleanupThread, importId: string, files: ImportFiles, signal: AbortSignal): Promise<void> {
  const run = async <Kind extends CleanupStep['kind']>(step: CleanupStep & { kind: Kind }): Promise<Answer<Kind>> => {
    for (;;) {
      signal.throwIfAborted()
      const result = await thread.call('run', step)
      if (isAnswer(result, step.kind)) return result
      if (result.kind === 'failed') throw new Error('import_cleanup_failed')
      await sleep(busyPauseMs, signal)
    }
  }

  // The thread writes far more than the chats do. It also moves that from the log into the database, so no chat does it.
  store.database.execute('PRAGMA wal_autocheckpoint = 0')
  try {
    // The files are known only as long as the rows that name them are there.
    for (let after: number | undefined = 0; after !== undefined; ) {
      const page: Answer<'sessions'> = await run({ kind: 'sessions', id: importId, after })
      await files.removeSessions(page.files)
      await run({ kind: 'clearSessions', ids: page.ids })
      after = page.cursor
    }
    while (!(await run({ kind: 'import', id: importId })).finish);
  } finally {
    try {
      // Also when the removal got stuck: search needs its index.
      const searchIndex = new ChatSearchIndex(store.database)
      while (!signal.aborted && searchIndex.rebuilding()) await run({ kind: 'search' })
    } finally {
      store.database.execute('PRAGMA wal_autocheckpoint = 1000')
    }
  }
  while (store.removedFiles.deleteNext()) await sleep(busyPauseMs, signal)
}

const isAnswer = <Kind extends string>(result: CleanupResult, kind: Kind): result is Answer<Kind> => result.kind === kind
