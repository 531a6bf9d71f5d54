/*
 * Passes the retry calls to the retries service. The fields requestId, hash and confirmed are
 * taken off first, so that what remains is just the source.
 */
import { services as retriesOf } from '../../services/retries/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const retries = retriesOf(brain)
  return {
    'chat.retryPreview': (source) => retries.preview(source),
    'chat.retryFromMessage': ({ requestId, hash, confirmed: _confirmed, ...source }) => retries.start(source, requestId, hash),
    'chat.retryStatus': ({ requestId, ...source }) => retries.status(source, requestId),
    'chat.retryDraft': (topic) => retries.draft(topic),
  }
})
