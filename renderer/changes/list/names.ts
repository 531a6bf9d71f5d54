import type { FileRow } from '../source/fileRow.ts'

/** A path in its two parts, of which the folder may be cut when room is scarce. */
export function splitPath(path: string): { folder: string; name: string } {
  const end = Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1
  return { folder: path.slice(0, end), name: path.slice(end) }
}

export const isImage = (path: string): boolean => /\.(?:png|jpe?g|gif|webp|bmp|ico|tiff?|avif|heic)$/i.test(path)

export function sumLines(files: readonly Pick<FileRow, 'added' | 'removed'>[]): { added: number; removed: number } {
  const sum = (side: 'added' | 'removed'): number => files.reduce((total, file) => total + (file[side] ?? 0), 0)
  return { added: sum('added'), removed: sum('removed') }
}
