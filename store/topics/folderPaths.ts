import type { Store } from '../store.ts'

/** Where registered folders are on this computer, by id; those of other devices are left out. */
export function folderPaths({ database }: Store, ids: readonly string[]): Map<string, string> {
  const rows = database.all<{ id: string; path: string }>(
    "SELECT id, path FROM working_folders WHERE location = 'local' AND id IN (SELECT value FROM json_each(?))",
    JSON.stringify(ids),
  )
  return new Map(rows.map(({ id, path }) => [id, path]))
}
