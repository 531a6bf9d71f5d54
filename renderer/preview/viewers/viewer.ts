import type { PreviewFile } from '#contract/preview/methods.ts'

import type { PreviewReading } from '../openFiles.ts'

export interface FileFacts {
  /** Of pages or slides. */
  total: number
  sheets?: readonly string[]
}

/** What a viewer tells the pane around it. It stays the same object while the file is shown. */
export interface ViewerPane {
  /** Where the person is in the file by now. */
  reading: () => PreviewReading
  update: (change: Partial<PreviewReading>) => void
  describe: (facts: FileFacts) => void
  /** The file is seen. */
  ready: () => void
  /** This viewer can't show it. */
  fail: () => void
}

export interface ViewerProps extends Pick<PreviewReading, 'page' | 'sheet' | 'zoom'> {
  name: string
  file: PreviewFile
  pane: ViewerPane
}
