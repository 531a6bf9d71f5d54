import { lstatSync, realpathSync, rmSync } from 'node:fs'
import { dirname, join, sep } from 'node:path'

import { InvalidArgumentError } from '../base/errors.ts'
import { attachmentFiles } from '../messages/attachmentFiles.ts'
import { attachmentOwner } from '../messages/attachmentPath.ts'
import type { Store } from '../store.ts'

/** Few enough to be deleted while others wait. */
const stepFiles = 32
/** The only folder that goes whole is the one that a session keeps beside its file. */
const PICTURES = '.pictures'

interface RemovedFile {
  id: number
  path: string
  textPath: string | null
  attachmentId: string | null
}

/**
 * Files that belonged to what was deleted. The schema's triggers record those of attachments, tool results and sessions
 * in the deletion's own transaction, so that neither a rollback takes a file nor a crash leaves one for good.
 */
export class RemovedFilesRepo {
  readonly #store: Store
  /** How far the present pass has come: a file that can't be deleted now is tried again after the next start. */
  #passedId = 0

  constructor(store: Store) {
    this.#store = store
  }

  /** Most deletions leave a few files, which are gone at once. The others are a matter of the store's upkeep. */
  deleteAfterCommit(): void {
    this.#store.database.afterCommit(() => void this.deleteNext())
  }

  /** Deletes the next files; whether there may be more. */
  deleteNext(): boolean {
    const { database } = this.#store
    return database.transaction(() => {
      const files = database.all<RemovedFile>(
        'SELECT id, path, text_path AS textPath, attachment_id AS attachmentId FROM removed_files WHERE id > ? ORDER BY id LIMIT ?',
        this.#passedId,
        stepFiles,
      )
      for (const file of files) {
        this.#passedId = file.id
        if (this.#delete(file)) database.run('DELETE FROM removed_files WHERE id = ?', file.id)
      }
      return files.length === stepFiles
    })
  }

  /** Whether the record is settled. A path that leads out of the place where such files lie names none of ours. */
  #delete({ path, textPath, attachmentId }: RemovedFile): boolean {
    try {
      const files = attachmentId === null ? this.#plainFile(path) : this.#attachmentFiles(attachmentId, path, textPath)
      for (const file of files) rmSync(file, { force: true, recursive: file.endsWith(PICTURES) })
      return true
    } catch (error) {
      return error instanceof InvalidArgumentError
    }
  }

  #attachmentFiles(id: string, path: string, textPath: string | null): string[] {
    const { dataFolder } = this.#store
    return attachmentFiles(dataFolder, { id, botId: attachmentOwner(dataFolder, path), path, textPath })
  }

  #plainFile(path: string): string[] {
    const data = realpathSync(this.#store.dataFolder)
    const file = join(data, path)
    const found = lstatSync(file, { throwIfNoEntry: false })
    if (!found?.isFile() && !(path.endsWith(PICTURES) && found?.isDirectory())) return []
    return realpathSync(dirname(file)).startsWith(data + sep) ? [file] : []
  }
}
