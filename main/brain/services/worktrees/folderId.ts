import { createHash } from 'node:crypto'

/** How pages name a folder that no record stands for; always the same for the same path. */
export function folderId(path: string): string {
  const hex = createHash('sha256').update(path).digest('hex')
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-a${hex.slice(17, 20)}-${hex.slice(20, 32)}`
}
