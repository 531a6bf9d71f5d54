import type { RunnerBrowse } from '#contract/execution/runnerFolders.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

export interface FolderEntry {
  /** "home" is the folder that a Bot or a group has of its own. */
  id: string
  name: string
  path?: string | undefined
  /** The paired computer that holds the folder; this one when absent. */
  location?: string | undefined
}

/** A paired computer that can hold the folders. */
export interface Runner {
  id: string
  name: string
  online: boolean
}

/** What a chosen folder becomes; "only" replaces all that were chosen before. */
export type FolderTarget = 'only' | 'primary' | 'readonly' | 'writable'

/** Reads one level: no path is where the person's own folders are, null the list of drives. */
export type BrowseRunner = (location: string, path: string | null | undefined, signal: AbortSignal) => Promise<RunnerBrowse>

/** The folders of a topic, a routine or a group, with all that a person can do to them. */
export interface FolderModel {
  primary: FolderEntry
  readonly: readonly FolderEntry[]
  /** Absent where there are none to choose. */
  writable?: readonly FolderEntry[] | undefined
  recent: readonly FolderEntry[]
  /** Work is running in them. */
  busy: boolean
  /** A change is under way. */
  pending: boolean
  error?: TextKey | undefined
  /** They could not be read at all. */
  failed?: boolean | undefined
  homeLabel?: TextKey | undefined
  runners?: readonly Runner[] | undefined
  browseRunner?: BrowseRunner | undefined
  pickRunner?: ((location: string, path: string, target: FolderTarget) => void) | undefined
  /** Opens the system's folder dialog, where a new folder can be made on request. */
  pick: (target: FolderTarget, create?: boolean) => void
  pickWritable?: (() => void) | undefined
  setPrimary: (id: string) => void
  setOnly: (id: string) => void
  setReadonly: (id: string) => void
  remove: (id: string) => void
}

export const isLocked = ({ busy, pending }: FolderModel): boolean => busy || pending
