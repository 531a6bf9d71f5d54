import type { Edit } from '#platform/files/edits.ts'

/**
 * The files where a run works: this computer's, or those of another place. Paths are as the model names them, and each
 * method does only what its call got leave for.
 */
export interface WorkFiles {
  listDir(input: { readonly path: string; readonly depth?: number | undefined }): Promise<FolderListing>
  readFile(input: { readonly path: string; readonly offset?: number | undefined; readonly limit?: number | undefined }): Promise<ReadFile>
  /** The whole of a binary file; nothing when it is larger than `maxBytes`. */
  readBytes(input: { readonly path: string; readonly maxBytes: number }): Promise<Buffer | undefined>
  findFiles(input: { readonly path: string; readonly pattern: string }): Promise<FoundFiles>
  searchText(input: SearchInput): Promise<TextMatches>
  writeFile(input: { readonly path: string; readonly content: string; readonly expectedHash?: string | null | undefined }): Promise<Written>
  editFile(input: { readonly path: string; readonly edits: readonly Edit[] }): Promise<Written & { readonly diff: string }>
  /** Changes all files that the patch names, or none when it doesn't fit one of them. */
  applyPatch(input: { readonly patch: string }): Promise<readonly (Written & { readonly deleted: boolean })[]>
}

export interface FolderListing {
  readonly path: string
  /** Names are relative to the folder. */
  readonly entries: readonly FileEntry[]
  readonly truncated: boolean
}

export interface FileEntry {
  readonly name: string
  readonly type: 'symlink' | 'directory' | 'file'
  readonly size: number
  readonly modifiedAt: string
}

export interface ReadFile {
  readonly path: string
  readonly type: 'text' | 'binary'
  readonly size: number
  readonly text: string
  /** How many lines to skip to go on, when there is more. */
  readonly next?: number
}

export interface SearchInput {
  readonly path: string
  readonly query: string
  readonly include?: string | undefined
  readonly caseSensitive?: boolean | undefined
  readonly matchNames?: boolean | undefined
  readonly skipHardLinks?: boolean | undefined
}

/** Which bound ended a search before it was complete. */
export type SearchTruncation = 'results' | 'scan_limit' | 'byte_limit' | 'time_limit'

interface Search {
  readonly path: string
  readonly truncated?: SearchTruncation | undefined
  readonly skippedUnreadable: number
}

export interface FoundFiles extends Search {
  readonly files: readonly { readonly name: string; readonly size: number }[]
}

export interface TextMatches extends Search {
  /** `name` marks a file whose name matched. */
  readonly matches: readonly { readonly file: string; readonly line: number; readonly text: string; readonly name?: true }[]
}

export interface Written {
  readonly path: string
  readonly bytes: number
}
