/*
 * Lists, makes and changes the dm topics of a Bot. Rename, archive and restore first look the
 * topic up through topicOf, which checks that it belongs to the Bot. Calls that change something
 * end in changed, which tells the sidebar and reads the topic again, so the reply shows the stored
 * state. Whether a topic is current is found by comparing it with the store's current dm.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Conversation } from '#contract/topics/conversation.ts'
import { listTopics } from '#store/topics/topicListing.ts'

import { runs } from '../../engine/runs.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { store } = brain
  // Missing, internal and another Bot's topics all give the same error, so a caller can't tell
  // them apart.
  const topicOf = ({ botId, topicId }: { botId: string; topicId: string }): Conversation => {
    const topic = store.topics.get(topicId)
    if (topic?.kind === 'dm' && topic.botId === botId && !store.topics.isInternal(topicId)) return topic
    throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_topic')
  }
  const shown = (topic: Conversation, currentId: string | undefined) => ({ ...topic, ...(topic.id === currentId && { isCurrent: true }) })
  const folderNames = (botId: string, topics: readonly Conversation[]): Map<string, string> => {
    // Topics often share a folder, so each id is asked for once. 'home' is left out, and a topic
    // there gets no workplaceFolderName.
    const ids = new Set(topics.flatMap(({ workplaceFolderId: id }) => (id && id !== 'home' ? [id] : [])))
    return new Map(ids.size > 0 ? store.workingFolders.list(botId, [...ids]).map(({ id, name }) => [id, name]) : [])
  }
  const changed = (botId: string, topicId: string) => {
    brain.emit('sidebar.topicsChanged', { conversationKey: `dm:${botId}` })
    return shown(topicOf({ botId, topicId }), store.topics.currentDmIfPresent(botId)?.id)
  }
  return {
    'topics.list': ({ currentOnly, ...query }) => {
      const current = store.topics.currentDmIfPresent(query.botId)
      // With currentOnly the rest of the query is ignored, and a Bot without a current topic gives
      // an empty list.
      const topics = currentOnly ? (current ? [current] : []) : listTopics(store, query)
      const names = folderNames(query.botId, topics)
      return topics.map((topic) => {
        const workplaceFolderName = names.get(topic.workplaceFolderId ?? '')
        return { ...shown(topic, current?.id), ...(workplaceFolderName !== undefined && { workplaceFolderName }) }
      })
    },
    'topics.create': ({ botId }) => {
      // In one transaction, so a failed switch leaves no new topic behind.
      const { id } = store.database.transaction(() => {
        const topic = store.topics.create({ botId })
        return store.topics.switchTopic(botId, topic.id)
      })
      return changed(botId, id)
    },
    'topics.rename': ({ title, ...topic }) => {
      store.topics.rename(topicOf(topic).id, title)
      return changed(topic.botId, topic.topicId)
    },
    'topics.archive': (topic) => {
      const { id, routineId } = topicOf(topic)
      // A run can still be in the active list after it has ended; such a run doesn't hold the
      // topic back.
      const isBusy = runs(brain).active.some((run) => run.topicId === id && !run.hasEnded)
      if (isBusy) throw new RpcError(RpcErrorCodes.busy, 'topic_archive_busy')
      // The routine would go on in a topic that nobody sees.
      if (routineId) throw new RpcError(RpcErrorCodes.busy, 'topic_archive_routine')
      store.topics.archive(id)
      return changed(topic.botId, topic.topicId)
    },
    'topics.restore': (topic) => {
      store.topics.restore(topicOf(topic).id)
      return changed(topic.botId, topic.topicId)
    },
    'topics.switch': ({ botId, topicId }) => {
      store.topics.switchTopic(botId, topicId)
      return changed(botId, topicId)
    },
    'topics.metadata': ({ botId, topicId }) => {
      const topic = store.topics.get(topicId)
      // Unlike topicOf, this treats an archived topic as absent and answers null instead of
      // throwing.
      const active = topic?.kind === 'dm' && topic.botId === botId && !topic.archivedAt && !store.topics.isInternal(topicId)
      return active ? shown(topic, store.topics.currentDmIfPresent(botId)?.id) : null
    },
  }
})
