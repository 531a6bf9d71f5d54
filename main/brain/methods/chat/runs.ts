/*
 * Lists the runs of a scope, copying six named fields so that nothing else of a run gets out.
 */
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods(({ store }) => ({
  'chat.runs': ({ before, limit, ...scope }) =>
    store.runs
      .list(scope, { before, limit })
      .map(({ id, botId, conversationId, groupId, messageId, status }) => ({ id, botId, conversationId, groupId, messageId, status })),
}))
