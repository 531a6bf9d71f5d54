import { isAbsolute, relative, sep } from 'node:path'

/** Whether a path is a folder or lies below it. Both must be real paths: a link could lead anywhere. */
export function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}
