import { lstatSync, realpathSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'

import { refuse } from '../base/errors.ts'
import type { RemovedAttachment } from '../topics/deleteConversations.ts'
import { resolveAttachmentPath } from './attachmentPath.ts'

const maxPageImages = 10

/**
 * The files that belong to an attachment alone: its bytes, its text and what was rendered from them. Refused unless they
 * lie in the Bot's own folder, so that no stored path and no symbolic link leads a deletion elsewhere.
 */
export function attachmentFiles(dataFolder: string, { id, botId, path, textPath }: RemovedAttachment): string[] {
  const data = realpathSync(dataFolder)
  const folder = join(data, 'bots', botId, 'attachments')
  const stored = [path, textPath].filter((text) => text !== null).map((text) => resolveAttachmentPath(data, text))
  if (stored.some((file) => dirname(file) !== folder || !basename(file).startsWith(id))) refuse('Invalid attachment path')

  if (!lstatSync(folder, { throwIfNoEntry: false })) return []
  if (realpathSync(folder) !== folder) refuse('Invalid attachment path')
  const pages = Array.from({ length: maxPageImages }, (_, index) => `${id}.page-${index + 1}.png`)
  const files = [...stored, ...[...pages, `${id}.thumb`].map((name) => join(folder, name))]
  return files.filter((file) => {
    const found = lstatSync(file, { throwIfNoEntry: false })
    if (found && !found.isFile()) refuse('Invalid attachment path')
    return found
  })
}
