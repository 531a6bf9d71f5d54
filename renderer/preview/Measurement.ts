/*
 * Times one file from construction to its first outcome and logs that once. The file, if it could
 * be read, must be handed over before the end; otherwise the kind comes from the name and the size
 * is unknown.
 */
import { previewKind } from '#contract/preview/kind.ts'
import type { PreviewFile } from '#contract/preview/methods.ts'

import { logPreview, since } from './log.ts'

/** How long it takes until a file is seen, told once. */
export class Measurement {
  readonly #name: string
  readonly #start = performance.now()
  #file: PreviewFile | undefined
  #isTold = false

  constructor(name: string) {
    this.#name = name
  }

  read(file: PreviewFile): void {
    this.#file = file
  }

  end(outcome: 'ok' | 'render_failed' | 'read_failed'): void {
    if (this.#isTold) return
    this.#isTold = true
    const kind = this.#file?.kind ?? previewKind(this.#name) ?? 'unknown'
    logPreview({ event: 'engine_ready', kind, sizeBand: sizeBand(this.#file), outcome, durationMs: since(this.#start) })
  }
}

function sizeBand(file: PreviewFile | undefined): 'small' | 'medium' | 'large' | 'unknown' {
  if (!file) return 'unknown'
  // Data counts three bytes for four characters, as in base64, and text two for each UTF-16 unit.
  // A text of 131,072 characters makes 262,144 and is thus medium, since the bounds are exclusive.
  const bytes = file.text === undefined ? (file.data ?? '').length * 0.75 : file.text.length * 2
  return bytes < 262_144 ? 'small' : bytes < 2_097_152 ? 'medium' : 'large'
}
