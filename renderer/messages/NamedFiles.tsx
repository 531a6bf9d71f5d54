/*
 * Hands the Markdown below it a function that turns a file name into an action opening that file's
 * preview, based on the files of the run's turn.
 */
import { type ReactNode, useMemo } from 'react'

import { useTurn } from '../changes/source/turns.ts'
import { type FileOpener, FileNamesContext } from '../markdown/fileNames.ts'
import { useFilePreviewLink } from '../preview/link.ts'
import { namedFile } from '../preview/namedFile.ts'

/** Inside of it, the names of files that a run made or changed open them. */
export function NamedFiles({ runId, children }: { runId: string; children: ReactNode }) {
  const preview = useFilePreviewLink()
  const { data } = useTurn(runId)
  const opener = useMemo((): FileOpener | undefined => {
    // Until the turn has loaded, or where no preview can be opened, names stay plain text.
    if (!preview || !data) return undefined
    return (name) => {
      const file = namedFile(data.files, name)
      // "src/app/main.ts" is titled "main.ts"; without a slash `lastIndexOf` gives -1, so the
      // slice starts at 0 and keeps the whole name.
      return file && (() => preview({ name: file.displayPath.slice(file.displayPath.lastIndexOf('/') + 1), source: { runId, path: file.path } }))
    }
  }, [preview, data, runId])
  return <FileNamesContext value={opener}>{children}</FileNamesContext>
}
