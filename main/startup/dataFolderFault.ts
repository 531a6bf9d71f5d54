import { rm } from 'node:fs/promises'
import { join } from 'node:path'

import { writePrivateFile } from '#platform/base/privateFile.ts'
import { isDiskFull } from '#platform/base/systemError.ts'

/** More than anything that a start writes at once. */
const PROBE_BYTES = 256 * 1024

/** Why nothing can be stored in the data folder, as the code of a failed start; nothing when that works. */
export async function dataFolderFault(dataDir: string): Promise<'data_folder_full' | 'data_folder_unwritable' | undefined> {
  const probe = join(dataDir, 'write-check')
  try {
    await writePrivateFile(probe, new Uint8Array(PROBE_BYTES))
    await rm(probe)
    return undefined
  } catch (error) {
    return isDiskFull(error) ? 'data_folder_full' : 'data_folder_unwritable'
  }
}
