import { readdir, rmdir, unlink } from 'node:fs/promises'
import { join } from 'node:path'

import { holdFolder } from './heldFolder.ts'

/**
 * Removes the folder at a real path with all that is in it, and never what a link in it leads to: also not when a program that
 * still works there puts links in the places of folders meanwhile. Then it fails, and the rest stays.
 */
export async function removeFolder(path: string): Promise<void> {
  await emptyFolder(path)
  await rmdir(path)
}

async function emptyFolder(path: string): Promise<void> {
  await using folder = await holdFolder(path)
  for (const entry of await readdir(folder.at(''), { withFileTypes: true })) {
    const place = folder.at(entry.name)
    if (entry.isDirectory()) {
      await emptyFolder(join(path, entry.name))
      await rmdir(place)
    } else {
      await unlink(place)
    }
  }
}
