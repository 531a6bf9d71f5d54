/*
 * Turns the `autoCheck` requests into calls of one service, fetched once and shared by the
 * handlers. Those that change something first separate whom it concerns from the new values.
 */
import { services as autoCheckOf } from '../../services/autoCheck/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const checks = autoCheckOf(brain)
  return {
    'autoCheck.get': ({ botId }) => checks.settings(botId),
    'autoCheck.set': ({ botId, ...change }) => checks.change(botId, change),
    'autoCheck.folder.get': (topic) => checks.folder(topic),
    'autoCheck.folder.set': ({ commands, ...topic }) => checks.setFolder(topic, commands),
    'autoCheck.conversation.set': ({ conversationId, enabled }) => {
      // The reply repeats the request and is not read back from the service.
      checks.switchConversation(conversationId, enabled)
      return { conversationId, enabled }
    },
    'autoCheck.proposal.resolve': async ({ noticeId, accept, commands }) => {
      // Awaited, so that a failure reaches the caller instead of `ok`.
      await checks.resolve(noticeId, accept, commands)
      return { ok: true }
    },
  }
})
