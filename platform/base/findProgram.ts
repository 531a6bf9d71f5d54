import { access, constants } from 'node:fs/promises'
import { delimiter, isAbsolute, join } from 'node:path'

/** Where a program is on the search path, or nothing. Folders given relative to wherever one happens to be don't count. */
export async function findProgram(name: string, path: string = process.env.PATH ?? ''): Promise<string | undefined> {
  for (const folder of path.split(delimiter).filter(isAbsolute)) {
    const file = join(folder, name)
    try {
      await access(file, constants.X_OK)
      return file
    } catch {}
  }
  return undefined
}
