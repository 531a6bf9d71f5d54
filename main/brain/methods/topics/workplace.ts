/*
 * Reads and changes the folders that a topic works in. Set and update both go through change,
 * which refuses a busy topic and sends its events only when the store reports a difference. Attach
 * changes nothing: it confirms that a directory lies within the topic's folders.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { FolderSelection } from '#contract/topics/folders.ts'
import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'

import { targetRoots } from '../../services/workplace/target.ts'
import { isTopicBusy, topicView, workplaces } from '../../services/workplace/topicFolders.ts'
import { defineMethods } from '../handlers.ts'

const refuse = (reason: string): never => {
  throw new RpcError(RpcErrorCodes.invalidParams, reason)
}

export const methods = defineMethods((brain) => {
  const { topics, topicFolders } = brain.store
  const change = (botId: string, topicId: string, selection: FolderSelection, acpSession = false) => {
    if (isTopicBusy(brain, topicId)) throw new RpcError(RpcErrorCodes.busy, 'topic_busy')
    if (topicFolders.set(botId, topicId, selection, { acpSession })) {
      brain.emit('sidebar.topicsChanged', { conversationKey: `dm:${botId}` })
      brain.emit('changes.changed', { conversationKey: `dm:${botId}`, topicId, reason: 'folder' })
    }
    return topicView(brain, botId, topicId)
  }
  return {
    'topics.workplace.get': ({ botId, topicId }) => topicView(brain, botId, topicId),
    'topics.workplace.set': ({ botId, topicId, folderId }) => {
      const { readonly, writable = [] } = topicFolders.selection(topicId)
      // Without a folder the topic goes back to 'home'. The new primary is taken out of the other
      // lists, so a folder has one role: choosing a readonly folder as primary leaves it out of
      // readonly.
      const primary = folderId ?? 'home'
      const others = (ids: readonly string[]): string[] => ids.filter((id) => id !== primary)
      return change(botId, topicId, { primary, readonly: others(readonly), writable: others(writable) })
    },
    'topics.workplace.update': ({ botId, topicId, selection, acpSession }) => change(botId, topicId, selection, acpSession),
    'topics.workplace.initial': async ({ botId }) => {
      // Needs only the Bot, because it describes the folders for a topic that doesn't exist yet.
      const selection = topicFolders.initial(botId)
      return { selection, workplace: await workplaces(brain, botId, selection) }
    },
    'topics.acp.attach': async ({ botId, topicId, cwd }) => {
      const topic = topics.get(topicId)
      // The return matters to the type checker, which then knows below that topic is a dm; refuse
      // itself throws in any case.
      if (topic?.kind !== 'dm' || topics.isInternal(topicId)) return refuse('topic_not_found')
      if (topic.botId !== botId) refuse('topic_wrong_bot')
      if (topic.archivedAt) refuse('topic_archived')
      const [folder, roots] = await Promise.all([realTarget(cwd), targetRoots(brain, { conversationKey: `dm:${botId}`, topicId })])
      // The directory may lie within any of the roots, but a folder above them is refused.
      if (!roots.some(({ path }) => isInside(path, folder))) refuse('topic_folder_mismatch')
      // The topic is read again because its folders may have changed during the waiting, and the
      // roots just compared would then be out of date.
      if (topics.get(topicId)?.workplaceRevision !== topic.workplaceRevision) refuse('topic_workplace_changed')
      return { topicId }
    },
  }
})
