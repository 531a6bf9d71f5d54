/*
 * Turns a flat list of paths into the rows of a tree, in the order in which they are drawn.
 */
import { SKILL_FILE, type SkillPackageFile } from '#contract/skills/package.ts'

interface Place {
  path: string
  name: string
  /** How many folders it lies in. */
  depth: number
}
export type TreeRow<File extends SkillPackageFile> = (Place & { kind: 'folder' }) | (Place & { kind: 'file'; file: File })

/** The instructions first, then all others, each folder right before what lies in it. */
export function fileTree<File extends SkillPackageFile>(files: readonly File[]): TreeRow<File>[] {
  const seen = new Set<string>()
  const orderOf = ({ path }: File): string => (path === SKILL_FILE ? '' : path)
  // String order keeps paths with the same folder prefix together, so one row for each folder is
  // enough.
  return files.toSorted((a, b) => (orderOf(a) < orderOf(b) ? -1 : 1)).flatMap((file): TreeRow<File>[] => {
    const parts = file.path.split('/')
    // For a/b/c.md this gives a at depth 0 and a/b at depth 1; the file itself follows at depth 2.
    const folders = parts.slice(0, -1).map((name, depth) => ({ kind: 'folder' as const, path: parts.slice(0, depth + 1).join('/'), name, depth }))
    // Tests and marks in one go: add returns the set, which is truthy, so a folder passes only the
    // first time.
    const isNew = ({ path }: Place): boolean => !seen.has(path) && Boolean(seen.add(path))
    return [...folders.filter(isNew), { kind: 'file', path: file.path, name: parts.at(-1) ?? '', depth: parts.length - 1, file }]
  })
}
