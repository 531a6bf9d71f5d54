import { isAbsolute, join, relative, sep } from 'node:path'

import { refuse } from '../base/errors.ts'

const segment = String.raw`(?!\.{1,2}(?:/|$))[^/\\\0\r\n]+`
const storedForm = new RegExp(`^bots/(${segment})/attachments/(${segment})$`)

/** Whether a path has the form in which the paths of attachments are stored; and is one of this Bot's, if one is given. */
export function isStoredAttachmentPath(path: string, botId?: string): boolean {
  const owner = storedForm.exec(path)?.[1]
  return owner !== undefined && (botId === undefined || owner === botId)
}

/** The stored form of a file's path: relative to the data folder, with "/" on every system. */
export function storedAttachmentPath(dataFolder: string, file: string): string {
  const path = relative(dataFolder, file).split(sep).join('/')
  return isStoredAttachmentPath(path) ? path : refuse('Invalid attachment path')
}

/** The Bot in whose folder a stored path lies. */
export function attachmentOwner(dataFolder: string, path: string): string {
  const owner = storedForm.exec(storedAttachmentPath(dataFolder, resolveAttachmentPath(dataFolder, path)))?.[1]
  return owner ?? refuse('Invalid attachment path')
}

export function resolveAttachmentPath(dataFolder: string, path: string): string {
  if (isAbsolute(path)) return path
  return isStoredAttachmentPath(path) ? join(dataFolder, ...path.split('/')) : refuse('Invalid attachment path')
}
