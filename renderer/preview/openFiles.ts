import type { StateEffect } from '@codemirror/state'

import { Store } from '../base/stores/store.ts'
import type { PreviewTarget } from './link.ts'

interface Place {
  x: number
  y: number
}

/** Where the person is in a file. */
export interface PreviewReading extends Place {
  /** What was shown last; the file must still be that. */
  revision?: string | undefined
  /** From 0 on, as the sheet. */
  page: number
  sheet: number
  /** 1 is as wide as the pane. */
  zoom: number
  /** Which line of a long text is seen: how high all lines are together is only guessed, so that `y` alone would miss it. */
  line?: StateEffect<unknown> | undefined
  /** Where the person was in the other sheets. */
  sheets: Readonly<Record<number, Place>>
}

export interface OpenPreviewFile extends PreviewTarget {
  /** One for each source. */
  key: string
  reading: PreviewReading
  /** How often it was opened again since. */
  reopened: number
}

interface State {
  /** The one that was opened first is the first. */
  files: readonly OpenPreviewFile[]
  /** The key of the one that is shown. */
  active: string
}

export const MAX_FILES = 12

const beginning = { page: 0, sheet: 0, x: 0, y: 0, sheets: {} }

const keyOf = ({ source }: PreviewTarget): string =>
  JSON.stringify('runId' in source ? [source.runId, source.path] : [source.messageId, source.attachmentId])

/** The files that a person looks at beside one conversation. */
export class OpenFiles extends Store<State> {
  constructor() {
    super({ files: [], active: '' })
  }

  readonly open = (target: PreviewTarget): void => {
    const key = keyOf(target)
    const { files } = this.getSnapshot()
    const isOpen = files.some((file) => file.key === key)
    this.patch({
      active: key,
      files: isOpen
        ? files.map((file) => (file.key === key ? { ...file, reopened: file.reopened + 1 } : file))
        : [...files.slice(1 - MAX_FILES), { ...target, key, reopened: 0, reading: { ...beginning, zoom: 1 } }],
    })
  }

  readonly activate = (key: string): void => {
    if (this.find(key)) this.patch({ active: key })
  }

  readonly close = (key: string): void => {
    const { files, active } = this.getSnapshot()
    const left = files.filter((file) => file.key !== key)
    const next = left[files.findIndex((file) => file.key === key)] ?? left.at(-1)
    this.patch({ files: left, active: active === key ? (next?.key ?? '') : active })
  }

  readonly update = (key: string, change: Partial<PreviewReading>): void => {
    this.patch({ files: this.getSnapshot().files.map((file) => (file.key === key ? { ...file, reading: { ...file.reading, ...change } } : file)) })
  }

  /** Another sheet is shown where the person left it. */
  selectSheet(key: string, sheet: number): void {
    const reading = this.find(key)?.reading
    if (!reading || reading.sheet === sheet) return
    const { x, y, sheets } = reading
    this.update(key, { sheets: { ...sheets, [reading.sheet]: { x, y } }, sheet, ...(sheets[sheet] ?? { x: 0, y: 0 }) })
  }

  /** Shows the file as it is now, from its beginning. */
  restart(key: string): void {
    this.update(key, { ...beginning, revision: undefined, line: undefined })
  }

  /** Of a file that is open. */
  get(key: string): OpenPreviewFile {
    const file = this.find(key)
    if (!file) throw new Error('This file is not open')
    return file
  }

  find(key: string): OpenPreviewFile | undefined {
    return this.getSnapshot().files.find((file) => file.key === key)
  }
}
