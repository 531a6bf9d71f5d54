/*
 * Keeps the level being shown and reads the next one through `browse`, one read at a time. A
 * change of runner starts again without a path, while `open` reads the given one. Starting a read
 * aborts the one before it, and so does unmounting.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'

import type { RunnerBrowse } from '#contract/execution/runnerFolders.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { folderError } from './folderError.ts'
import type { BrowseRunner } from './model.ts'

export interface RunnerLevel {
  level: RunnerBrowse | undefined
  loading: boolean
  error: TextKey | undefined
  /** Goes to another level; the one shown stays until it is there. */
  open: (path: string | null) => void
}

type Shown = Pick<RunnerLevel, 'loading'> & { runner: string; level?: RunnerBrowse | undefined; error?: TextKey }

/** Walks through the folders of a paired computer, from where the person's own folders are. */
export function useRunnerLevel(runner: string, browse: BrowseRunner): RunnerLevel {
  const [shown, setShown] = useState<Shown>({ runner, loading: true })
  const reading = useRef<AbortController>(undefined)
  // What is stored may still belong to the former runner. Comparing ids hides it in the very
  // render that switches, before the effect has run.
  const { level, loading, error }: Shown = shown.runner === runner ? shown : { runner, loading: true }

  const read = async (path?: string | null): Promise<void> => {
    reading.current?.abort()
    const { signal } = (reading.current = new AbortController())
    try {
      const next = await browse(runner, path, signal)
      // `browse` may settle even after an abort, so a superseded answer is dropped here.
      if (!signal.aborted) setShown({ runner, level: next, loading: false })
    } catch (failure) {
      // Keeps the last level, so the person can try another folder after a failure.
      if (!signal.aborted) setShown({ runner, level, loading: false, error: folderError(failure) })
    }
  }
  // Sees the latest `browse` without being a dependency, so a new function from the parent does
  // not restart the walk.
  const start = useEffectEvent(() => void read())
  useEffect(() => {
    start()
    return () => reading.current?.abort()
  }, [runner])

  const open = (path: string | null): void => {
    setShown({ runner, level, loading: true })
    void read(path)
  }
  return { level, loading, error, open }
}
