/*
 * Maps a file name to a tone by looking its extension up in a table, whose first matching row
 * wins.
 */
import { extensionOf } from '#contract/attachments/fileTypes.ts'

import type { TileTone } from '../kit/IconTile.tsx'

const tones: readonly (readonly [tone: TileTone, extensions: readonly string[]])[] = [
  ['red', ['pdf']],
  ['orange', ['ppt', 'pptx', 'key', 'odp']],
  ['green', ['xls', 'xlsx', 'csv', 'ods', 'numbers']],
  ['pink', ['png', 'jpg', 'jpeg', 'gif', 'webp', 'svg', 'bmp', 'heic']],
  ['blue', ['md', 'txt', 'doc', 'docx', 'rtf', 'odt', 'pages']],
]

/** The colour of a file's icon, by the ending of its name. */
export function fileTone(name: string): TileTone {
  const extension = extensionOf(name)
  // An extension in no row, such as `zip`, leaves `find` without a result and falls to violet.
  return tones.find(([, extensions]) => extensions.includes(extension))?.[0] ?? 'violet'
}
