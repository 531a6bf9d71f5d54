/*
 * Works out from a checkpoint which listed files can be restored, and gives the text for why one
 * can't.
 */
import type { FileCheckpoint } from '#contract/changes/checkpoint.ts'
import type { Translator } from '#contract/text/translator.ts'

/** Those of the run's files that can be restored now. */
export function restorablePaths(checkpoint: FileCheckpoint | undefined, paths: readonly string[]): ReadonlySet<string> {
  if (!checkpoint || checkpoint.state === 'expired') return new Set()
  // Both conditions must hold: the checkpoint marks the file restorable, and it is among the
  // listed paths, whose order is kept.
  const restorable = new Set(checkpoint.items.filter((item) => item.restorable).map(({ path }) => path))
  return new Set(paths.filter((path) => restorable.has(path)))
}

/** Why a file can't be restored. */
export function restoreObstacle(checkpoint: FileCheckpoint | undefined, path: string, t: Translator): string | undefined {
  const item = checkpoint?.items.find((each) => each.path === path)
  if (item) return item.reason ? t(`checkpoint.itemReason.${item.reason}`) : undefined
  // Trailing separators go, and one is added back for the comparison. With root `/a/`, `/a/one`
  // lies inside while `/ab/one` lies elsewhere.
  const root = checkpoint?.root.replace(/[/\\]+$/, '')
  const isElsewhere = root !== undefined && !path.startsWith(`${root}/`) && !path.startsWith(`${root}\\`)
  return t(isElsewhere ? 'checkpoint.otherRoot' : 'checkpoint.itemReason.snapshot_missing')
}
