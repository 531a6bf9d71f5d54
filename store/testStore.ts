import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { configureChatSearchRedactor } from './search/redactor.ts'
import { openStore, type Store } from './store.ts'

/** A store for one test in a folder of its own; dispose of it with the function that `beforeEach` may return. */
export function createTestStore(): { store: Store; dispose: () => void } {
  const folder = mkdtempSync(join(tmpdir(), 'store-'))
  const store = openStore(folder)
  configureChatSearchRedactor(store.database, (text) => text)
  return {
    store,
    dispose: () => {
      store.close()
      rmSync(folder, { recursive: true })
    },
  }
}

export type Row = Record<string, string | number | null>

/** Adds a row to a table whose repository isn't what the test is about, and gives back its id. */
export function insertRow(store: Store, table: string, row: Row): string {
  const full: Row = { id: randomUUID(), ...row }
  const columns = Object.keys(full)
  const marks = columns.map(() => '?').join(', ')
  store.database.run(`INSERT INTO ${table} (${columns.join(', ')}) VALUES (${marks})`, ...Object.values(full))
  return String(full.id)
}
