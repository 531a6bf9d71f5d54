/*
 * Reads files for a preview, gives out long ones in parts and opens them on the desktop. A request
 * id first stands for a running read; if the file is long, the same id then names the parts that
 * are held for `preview.readOn`.
 */
import { openOrReveal } from '../../engine/openOrReveal.ts'
import { defineMethods } from '../handlers.ts'
import { longFiles as longFilesOf } from './longFiles.ts'
import { findSource, readPreview } from './readPreview.ts'

/** Files that people look at beside a conversation. */
export const methods = defineMethods((brain) => {
  const reading = new Map<string, AbortController>()
  const longFiles = longFilesOf(brain)
  return {
    'preview.read': async ({ requestId, expectedRevision, ...source }, { signal }) => {
      const request = new AbortController()
      reading.set(requestId, request)
      try {
        const ended = AbortSignal.any([signal, request.signal, brain.stopping])
        return longFiles.begin(requestId, await readPreview(findSource(brain, source), expectedRevision, ended))
      } finally {
        reading.delete(requestId)
      }
    },
    'preview.readOn': ({ requestId, from }) => ({ part: longFiles.part(requestId, from) }),
    'preview.cancel': ({ requestId }) => {
      // The id may belong to a running read or to parts that are waiting, so both are ended. Where
      // there is nothing, neither call does anything.
      reading.get(requestId)?.abort()
      longFiles.release(requestId)
      return { ok: true }
    },
    'preview.open': async (source, { signal }) => {
      const { path, root } = findSource(brain, source)
      await openOrReveal(brain, path, [root], signal)
      return { ok: true }
    },
  }
})
