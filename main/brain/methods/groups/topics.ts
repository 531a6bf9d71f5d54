import { basename } from 'node:path'

import type { Group } from '#contract/groups/group.ts'
import type { GroupTopic } from '#contract/groups/topicMethods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Conversation } from '#contract/topics/conversation.ts'
import type { TopicFolders } from '#store/groups/groupTopicsRepo.ts'

import { liveMessage } from '../../engine/liveMessage.ts'
import { announceGroup } from '../../services/groups/announceGroup.ts'
import { services as groupsOf } from '../../services/groups/index.ts'
import { knownGroup } from '../../services/groups/knownGroup.ts'
import { archiveTopic, groupTopic, isTopicBusy } from '../../services/groups/topicChanges.ts'
import { usableFolder } from '../../services/workplace/topicFolders.ts'
import { defineMethods } from '../handlers.ts'

interface Named {
  groupId: string
  topicId: string
}

const home: TopicFolders = { folders: [], primaryFolderId: null }

export const methods = defineMethods((brain) => {
  const { store } = brain
  const { choices } = groupsOf(brain)
  const refuse = (reason: string, code: number = RpcErrorCodes.invalidParams): never => {
    throw new RpcError(code, reason)
  }
  const topicOf = ({ groupId, topicId }: Named): Conversation => groupTopic(brain, groupId, topicId)
  const shown = (groupId: string, topic: Conversation): GroupTopic => {
    const { folders, primaryFolderId, revision: workspaceRevision } = store.groupTopics.folders(groupId, topic.id)
    return {
      ...topic, folders, primaryFolderId, workspaceRevision,
      messageCount: store.groupTopics.messageCount(topic.id),
      ...(store.topics.forGroup(groupId)?.id === topic.id && { isCurrent: true }),
      ...(isTopicBusy(brain, topic.id) && { workplaceBusy: true }),
    }
  }
  const changed = (groupId: string, topicId: string, kind: 'created' | 'renamed' | 'archived' | 'restored' | 'switched'): Group => {
    const group = knownGroup(brain, groupId)
    store.audit.append({ botId: group.coordinatorBotId, kind: `group.topic.${kind}`, detail: { groupId, conversationId: topicId, actor: 'user' } })
    brain.emit('sidebar.topicsChanged', { conversationKey: `group:${groupId}` })
    announceGroup(brain, groupId)
    return group
  }
  const pick = async (groupId: string, signal: AbortSignal): Promise<{ choiceId: string; path: string; name: string } | null> => {
    knownGroup(brain, groupId)
    const picked = await brain.host.pickFolder(signal)
    if (picked === null) return null
    const path = await usableFolder(brain, picked)
    return { choiceId: choices.add(groupId, path), path, name: basename(path) || path }
  }
  return {
    'groups.topics.list': ({ groupId, ...query }) => store.groupTopics.list(groupId, query).map((topic) => shown(groupId, topic)),
    'groups.topics.create': async ({ groupId, requestId, selectFolder, folderChoiceId, inheritWorkspace, selection }, { signal }) => {
      const group = knownGroup(brain, groupId)
      const earlier = requestId === undefined ? undefined : store.groupTopics.ofRequest(groupId, requestId)
      if (earlier !== undefined) return group
      const chosenId = selectFolder ? (await pick(groupId, signal))?.choiceId : folderChoiceId
      // The person changed their mind in the dialog.
      if (selectFolder && chosenId === undefined) return group
      const wanted = chosenId === undefined ? selection : { primary: chosenId, readonly: [] }
      const folders = wanted ? choices.resolve(groupId, wanted) : inheritWorkspace ? store.groupTopics.current(groupId) : home
      return changed(groupId, store.groupTopics.create(groupId, folders, requestId).id, 'created')
    },
    'groups.topics.archive': ({ groupId, topicId }) => {
      archiveTopic(brain, groupId, topicId)
      return changed(groupId, topicId, 'archived')
    },
    'groups.topics.rename': ({ title, ...named }) => {
      store.topics.rename(topicOf(named).id, title)
      changed(named.groupId, named.topicId, 'renamed')
      return shown(named.groupId, topicOf(named))
    },
    'groups.topics.restore': (named) => {
      store.topics.restore(topicOf(named).id)
      changed(named.groupId, named.topicId, 'restored')
      return shown(named.groupId, topicOf(named))
    },
    'groups.topics.switch': (named) => {
      if (topicOf(named).archivedAt) refuse('group_topic_stale')
      store.groupTopics.switch(named.groupId, named.topicId)
      return changed(named.groupId, named.topicId, 'switched')
    },
    'groups.topics.pickFolder': ({ groupId, location }, { signal }) => {
      // No other computer can be paired yet.
      if (location !== undefined) return refuse('runner_offline', RpcErrorCodes.unsupported)
      return pick(groupId, signal)
    },
    'groups.topics.history': ({ before, limit, ...named }) =>
      store.messages.list(topicOf(named).id, { before, limit }).map((message) => liveMessage(brain, message)),
  }
})
