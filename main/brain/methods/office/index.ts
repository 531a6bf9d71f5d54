/*
 * Reads one stretch of an Office document, chosen by sheet, offset and limit. Each read is
 * registered under its request id while it runs, because a cancel arrives as a separate call and
 * has only that id to find it by.
 */
import { isOfficeFormat } from '#contract/preview/kind.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { services as officeOf } from '../../services/office/index.ts'
import { defineMethods } from '../handlers.ts'
import { findSource, readSource } from '../preview/readPreview.ts'

const LIMIT = 30

/** What is written in Office documents, for when they can't be drawn. */
export const methods = defineMethods((brain) => {
  const reading = new Map<string, AbortController>()
  return {
    'office.preview': async ({ requestId, expectedRevision, sheet = 0, offset = 0, limit = LIMIT, ...source }, { signal }) => {
      const request = new AbortController()
      reading.set(requestId, request)
      try {
        const ended = AbortSignal.any([signal, request.signal, brain.stopping])
        const file = findSource(brain, source)
        if (!file.kind || !isOfficeFormat(file.kind)) throw new RpcError(RpcErrorCodes.invalidParams, 'preview_unsupported')
        const { bytes, revision } = await readSource(file, ended)
        // Stretches fetched one after another fit together only if they come from the same file
        // content. Without an expected revision, whatever is there now is read.
        if (expectedRevision !== undefined && expectedRevision !== revision) throw new RpcError(RpcErrorCodes.invalidParams, 'office_changed')
        return { format: file.kind, revision, warnings: [], ...(await officeOf(brain).page(file.kind, bytes, { sheet, offset, limit }, ended)) }
      } finally {
        reading.delete(requestId)
      }
    },
    'office.cancel': ({ requestId }) => {
      // An id that is unknown or already finished is no error.
      reading.get(requestId)?.abort()
      return { ok: true }
    },
  }
})
