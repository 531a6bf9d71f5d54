/*
 * Lists the notices and dependency notices of a conversation, handing the paging fields on
 * unchanged.
 */
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods(({ store: { notices } }) => ({
  'chat.notices': ({ conversationId, ...page }) => notices.list(conversationId, page),
  'chat.dependencyNotices': ({ conversationId, ...page }) => notices.listDependencies(conversationId, page),
}))
