/*
 * Lists, resumes and discards continuations through one service, fetched when the methods are
 * defined. A list without a limit asks for 200, and discard answers with what the service
 * returned.
 */
import { services as continuationsOf } from '../../services/continuations/index.ts'
import { defineMethods } from '../handlers.ts'

const MAX_PAGE = 200

export const methods = defineMethods((brain) => {
  const continuations = continuationsOf(brain)
  return {
    'continuations.list': ({ after, limit = MAX_PAGE }) => continuations.list(after, limit),
    'continuations.resume': ({ conversationId }) => continuations.resume(conversationId),
    'continuations.discard': ({ conversationId }) => ({ discarded: continuations.discard(conversationId) }),
  }
})
