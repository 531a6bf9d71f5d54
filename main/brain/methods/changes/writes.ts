/*
 * Discards and commits changes through the write service, and drafts commit messages. Nothing is
 * written here directly, and a draft is only returned as text, so committing takes a separate
 * call.
 */
import { botOf } from '../../services/changes/botOf.ts'
import { openRepository, openWritable } from '../../services/changes/checkout.ts'
import { draftMessage } from '../../services/changes/drafts.ts'
import { services as changesOf } from '../../services/changes/index.ts'
import { refuse } from '../../services/changes/refuse.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { writes, versions } = changesOf(brain)
  return {
    'changes.discard': async ({ path, hunk, ...target }) => {
      await writes.discard(target, path, hunk)
      return { ok: true }
    },
    'changes.discardOffice': async ({ conversationKey, topicId, rootId }) => {
      // Comes first, so a target that cannot be written to is refused for that reason before the
      // general refusal below.
      await openWritable(brain, { conversationKey, topicId, rootId })
      // Nothing here can tell the objects of a document apart yet, so no diff offers one.
      return refuse('changes_office_unsupported')
    },
    'changes.commit': async ({ paths, message, author, ...target }) => ({ commit: await writes.commit(target, { paths, message, author }) }),
    'changes.draftMessage': async ({ paths, ...target }, { signal }) => {
      // A draft is written on behalf of a Bot. Without one, refuse throws, so botId is set from
      // here on.
      const botId = botOf(brain, target) ?? refuse('changes_draft_unavailable')
      // Drafting only reads, so the checkout need not be writable, unlike for the discard above.
      const checkout = await openRepository(brain, target)
      return { message: await draftMessage(brain, versions, checkout, { botId, topicId: target.topicId, paths }, signal) }
    },
  }
})
