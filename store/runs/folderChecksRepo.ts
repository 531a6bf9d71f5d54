/*
 * Remembers for each folder which commands check it, as a JSON list in one row per folder key. The
 * list is validated both when it is stored and when it is read.
 */
import * as z from 'zod'

import { nameSchema } from '#contract/common/id.ts'
import { AutoCheckCommandSchema, MAX_CHECK_COMMANDS } from '#contract/execution/autoCheck.ts'

import { insertRow, now, readJson } from '../base/rows.ts'
import type { Store } from '../store.ts'

const commandsSchema = z.array(AutoCheckCommandSchema).max(MAX_CHECK_COMMANDS)

/** The commands that check what was changed in a folder. */
export class FolderChecksRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** Null asks the Bot to propose commands; an empty list doesn't. */
  get(folderKey: string): string[] | null {
    const sql = 'SELECT commands FROM folder_checks WHERE folder_key = ?'
    const row = this.#database.get<{ commands: string }>(sql, nameSchema.parse(folderKey))
    // `??` replaces only a missing value, so a stored empty list comes back as an empty list and
    // not as null.
    return readJson(commandsSchema, row?.commands) ?? null
  }

  /**
   * Replaces the path and the whole list. Too many commands throw before the row is touched.
   */
  set(folderKey: string, path: string, commands: string[]): void {
    insertRow(
      this.#database,
      'folder_checks',
      {
        folderKey: nameSchema.parse(folderKey),
        path: nameSchema.parse(path),
        commands: JSON.stringify(commandsSchema.parse(commands)),
        updatedAt: now(),
      },
      `ON CONFLICT (folder_key) DO UPDATE SET path = excluded.path, commands = excluded.commands, updated_at = excluded.updated_at`,
    )
  }

  /**
   * Removes the row, which is different from storing an empty list: `get` gives null afterwards.
   */
  forget(folderKey: string): void {
    this.#database.run('DELETE FROM folder_checks WHERE folder_key = ?', folderKey)
  }

  get #database() {
    return this.#store.database
  }
}
