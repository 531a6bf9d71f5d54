import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'

import { serveThread } from '../base/thread.ts'
import { compareOffice, type OfficeFormat } from './compare.ts'
import { hasChart, readBlocks, readSheets, readSlides } from './documents.ts'

/** The file that holds it, or the content itself. */
type Content = string | Uint8Array

export interface OfficeVersions {
  readonly format: OfficeFormat
  readonly before: Content | undefined
  readonly after: Content | undefined
}

/** What changed, and the digest of the newer version; nothing when one of the two can't be read. */
function compare({ format, ...versions }: OfficeVersions) {
  try {
    const [before, after] = [versions.before, versions.after].map((content) => (typeof content === 'string' ? readFileSync(content) : content))
    return { changes: compareOffice(format, before, after), digest: createHash('sha256').update(after ?? '').digest('hex') }
  } catch {
    return undefined
  }
}

export const office = serveThread({ compare, blocks: readBlocks, sheets: readSheets, slides: readSlides, hasChart })
