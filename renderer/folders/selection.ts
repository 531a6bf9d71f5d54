import { type FolderSelection, MAX_READONLY_FOLDERS, MAX_WRITABLE_FOLDERS } from '#contract/topics/folders.ts'

/** The selection with the folder as read-only; nothing when that can't be. */
export function withReadonly(selection: FolderSelection, id: string): FolderSelection | undefined {
  if (id === 'home') return undefined
  if (selection.readonly.includes(id)) return selection
  if (selection.readonly.length >= MAX_READONLY_FOLDERS) return undefined
  const rest = without(selection, id)
  return { ...rest, readonly: [...rest.readonly, id] }
}

/** The selection with the folder as one more that can be changed; nothing when there is no room. */
export function withWritable(selection: FolderSelection, id: string): FolderSelection | undefined {
  const { primary, writable = [] } = selection
  if (id === 'home' || id === primary || writable.includes(id)) return selection
  if (writable.length >= MAX_WRITABLE_FOLDERS) return undefined
  return { ...without(selection, id), writable: [...writable, id] }
}

/** The selection with the folder as the one that is worked in: it changes places with the former one, or replaces it. */
export function withPrimary(selection: FolderSelection, id: string): FolderSelection {
  const { primary: former, readonly, writable } = selection
  const swapped = (folders: readonly string[]): string[] =>
    folders.flatMap((folder) => (folder !== id ? folder : former === 'home' ? [] : former))
  return { primary: id, readonly: swapped(readonly), ...(writable && { writable: swapped(writable) }) }
}

export function without({ primary, readonly, writable }: FolderSelection, id: string): FolderSelection {
  return {
    primary: primary === id ? 'home' : primary,
    readonly: readonly.filter((folder) => folder !== id),
    ...(writable && { writable: writable.filter((folder) => folder !== id) }),
  }
}
