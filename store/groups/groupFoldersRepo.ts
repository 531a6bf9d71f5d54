import { randomUUID } from 'node:crypto'
import { basename, posix, win32 } from 'node:path'

import { IdSchema } from '#contract/common/id.ts'
import { AbsolutePathSchema } from '#contract/common/path.ts'
import { RunnerLocationSchema } from '#contract/execution/location.ts'
import type { GroupFolder } from '#contract/groups/group.ts'

import { refuse } from '../base/errors.ts'
import { columns, defined, insertRow, now, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'

const maxFolders = 32

/** The stored location of a folder on this computer. */
const here = 'local'

export interface GroupFolderIdentity {
  primaryFolderId: string | null
  /** Rises with every change of the folders. */
  revision: number
  /** Whether the person or the first folder ever chose or cleared the primary one. */
  primaryInitialized: boolean
}

export interface NewGroupFolder {
  path: string
  /** The paired computer that holds the folder; this one when absent. */
  location?: string
  displayPath?: string
}

interface FolderRow {
  id: string
  path: string
  location: string
  displayPath: string | null
}

/** The folders that a group shares. Its members write to the primary one, if any, and read the others. */
export class GroupFoldersRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  identity(groupId: string): GroupFolderIdentity {
    const row = this.#database.get<{ primaryFolderId: string | null; revision: number; primaryInitialized: number }>(
      `SELECT ${columns('primaryFolderId', 'revision', 'primaryInitialized')} FROM group_workspace WHERE group_id = ?`,
      IdSchema.parse(groupId),
    )
    if (!row) return { primaryFolderId: null, revision: 0, primaryInitialized: false }
    return { ...row, primaryInitialized: row.primaryInitialized === 1 }
  }

  list(groupId: string): GroupFolder[] {
    const { primaryFolderId } = this.identity(groupId)
    const rows = this.#database.all<FolderRow>(
      `SELECT ${columns('id', 'path', 'location', 'displayPath')} FROM group_folders
      WHERE group_id = ? ORDER BY position, id LIMIT ?`,
      groupId,
      maxFolders,
    )
    return rows.map((row) => this.shown(row, primaryFolderId))
  }

  /** A stored folder as pages know it. */
  shown({ id, path, location, displayPath }: FolderRow, primaryFolderId: string | null): GroupFolder {
    return defined({
      id,
      path,
      location: location === here ? undefined : location,
      role: id === primaryFolderId ? 'primary' : 'readonly',
      name: folderName(path, location),
      displayPath: displayPath ?? path,
    })
  }

  /**
   * False when the folder was there already; it then takes the new display path. A group's very first folder is its
   * primary one.
   */
  add(groupId: string, folder: NewGroupFolder): boolean {
    const path = AbsolutePathSchema.parse(folder.path)
    const displayPath = AbsolutePathSchema.optional().parse(folder.displayPath)
    const location = RunnerLocationSchema.optional().parse(folder.location) ?? here
    return this.#database.transaction(() => {
      if (!this.#database.get('SELECT 1 FROM groups WHERE id = ?', groupId)) refuse('Unknown group')
      const known = this.#database.get<{ id: string }>(
        'SELECT id FROM group_folders WHERE group_id = ? AND path = ? AND location = ?',
        groupId,
        path,
        location,
      )
      if (known) {
        if (displayPath !== undefined) updateRow(this.#database, 'group_folders', known.id, { displayPath })
        return false
      }
      const { count, next } = this.#places(groupId)
      if (count >= maxFolders) refuse('Group folder limit')
      const id = randomUUID()
      insertRow(this.#database, 'group_folders', {
        id,
        groupId,
        path,
        location,
        displayPath,
        position: next,
        createdAt: now(),
      })
      if (count === 0 && !this.identity(groupId).primaryInitialized) this.setPrimary(groupId, id)
      this.touch(groupId)
      return true
    })
  }

  /** No other folder takes the place of a primary one. */
  remove(groupId: string, folderId: string): boolean {
    return this.#database.transaction(() => {
      if (this.identity(groupId).primaryFolderId === folderId) this.setPrimary(groupId, null)
      const sql = 'DELETE FROM group_folders WHERE id = ? AND group_id = ?'
      if (this.#database.run(sql, folderId, groupId) === 0) return false
      this.touch(groupId)
      return true
    })
  }

  setPrimary(groupId: string, folderId: string | null): void {
    IdSchema.parse(groupId)
    const folder = 'SELECT 1 FROM group_folders WHERE id = ? AND group_id = ?'
    if (folderId !== null && !this.#database.get(folder, folderId, groupId)) refuse('Unknown group folder')
    insertRow(
      this.#database,
      'group_workspace',
      { groupId, primaryFolderId: folderId, primaryInitialized: true, revision: 1 },
      `ON CONFLICT (group_id) DO UPDATE
      SET primary_folder_id = excluded.primary_folder_id, primary_initialized = 1, revision = revision + 1`,
    )
  }

  /** Raises the revision and the group's time of change. */
  touch(groupId: string): void {
    this.#database.transaction(() => {
      const conflict = 'ON CONFLICT (group_id) DO UPDATE SET revision = revision + 1'
      insertRow(this.#database, 'group_workspace', { groupId, revision: 1 }, conflict)
      updateRow(this.#database, 'groups', groupId, { updatedAt: now() })
    })
  }

  get #database() {
    return this.#store.database
  }

  #places(groupId: string): { count: number; next: number } {
    const sql = 'SELECT count(*) AS count, coalesce(max(position) + 1, 0) AS next FROM group_folders WHERE group_id = ?'
    return this.#database.get<{ count: number; next: number }>(sql, groupId) ?? { count: 0, next: 0 }
  }
}

/** A paired computer may follow other path rules than this one. A root is named by its whole path. */
function folderName(path: string, location: string): string {
  if (location === here) return basename(path) || path
  const rules = /^(?:[A-Za-z]:[\\/]|\\\\)/.test(path) ? win32 : posix
  return rules.basename(path) || path
}
