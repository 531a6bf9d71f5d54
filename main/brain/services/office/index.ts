/*
 * Serves three kinds of reading from one office handle: what changed between two versions, a page
 * of content, and the whole text. The handle is opened with the service and disposed of when the
 * brain stops. Comparing turns a failure into no result, while the page and text readers let their
 * errors through.
 */
import type { ChangesDiff, OfficeChangeItem } from '#contract/changes/diff.ts'
import { isOfficeFormat, previewKind } from '#contract/preview/kind.ts'
import { openOffice, type OfficeVersions } from '#platform/office/office.ts'

import { defineService } from '../../brain.ts'
import { readPage } from './page.ts'
import { readText } from './text.ts'

const MAX_ITEMS = 200
const MAX_NAME = 200
/** An object is known by its first words. */
const MAX_TEXT = 500

/** Reads what people wrote in Office documents. */
export const services = defineService((brain) => {
  const office = openOffice()
  brain.onStop(() => office[Symbol.asyncDispose]())
  return {
    /** Which objects of a document changed; nothing for other files, and for those that can't be read. */
    async changes(path: string, versions: Omit<OfficeVersions, 'format'>, signal: AbortSignal): Promise<ChangesDiff['office']> {
      const format = previewKind(path)
      if (!format || !isOfficeFormat(format)) return undefined
      const found = await office.call('compare', { ...versions, format }, signal).catch(() => undefined)
      // The catch above swallows the rejection of a cancelled call too, so the cancel is raised
      // again here and isn't taken for an unreadable file.
      signal.throwIfAborted()
      if (!found) return undefined
      const items = found.changes.slice(0, MAX_ITEMS).map((change): OfficeChangeItem => ({
        ...change, name: line(change.name, MAX_NAME), before: line(change.before, MAX_TEXT), after: line(change.after, MAX_TEXT), retractable: false,
      }))
      // Of 230 changes the first 200 are kept and `omitted` is 30.
      return { items, omitted: found.changes.length - items.length, digest: found.digest }
    },
    page: readPage.bind(undefined, office),
    text: readText.bind(undefined, office),
  }
})

/**
 * Folds runs of whitespace and NUL characters into one space and keeps null as null. The ellipsis
 * counts towards the maximum: of 600 characters with a maximum of 500, 499 stay and the ellipsis
 * is the 500th.
 */
const line = (text: string | null, maximum: number): string | null => {
  const words = text?.replace(/[\s\0]+/g, ' ').trim() ?? null
  return words === null || words.length <= maximum ? words : `${words.slice(0, maximum - 1)}…`
}
