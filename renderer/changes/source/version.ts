import type { ChangesTarget } from '#contract/changes/target.ts'

/** The two versions of a folder that lie around its changes. */
export type VersionPair =
  | { readonly scope: 'uncommitted' }
  | { readonly scope: 'turn'; readonly runId: string }
  | { readonly scope: 'commit'; readonly commit: string }

/** One file between two versions, as the brain is asked for it. */
export type FileVersions = ChangesTarget & VersionPair & { readonly path: string }
