/*
 * Finds a topic that belongs to a group and archives it on request. `groupTopic` is the gate: it
 * throws unless the id is a topic of kind `group` in that very group. `archiveTopic` goes through
 * it, refuses a topic that is already archived or has work going on, and only then writes in one
 * transaction.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Conversation } from '#contract/topics/conversation.ts'

import type { Brain } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'

/** Whether members work in a topic or in the threads under it. */
export const isTopicBusy = (brain: Brain, topicId: string): boolean =>
  runs(brain).active.some((run) => !run.hasEnded && [run.topicId, brain.store.topics.get(run.topicId)?.threadOf].includes(topicId))

export function groupTopic({ store }: Brain, groupId: string, topicId: string): Conversation {
  const topic = store.topics.get(topicId)
  if (topic?.groupId === groupId && topic.kind === 'group') return topic
  throw new RpcError(RpcErrorCodes.invalidParams, 'group_topic_unavailable')
}

/** Puts a topic away. The person always has another one to write in. */
export function archiveTopic(brain: Brain, groupId: string, topicId: string): void {
  const { store } = brain
  if (groupTopic(brain, groupId, topicId).archivedAt) throw new RpcError(RpcErrorCodes.invalidParams, 'group_topic_stale')
  if (isTopicBusy(brain, topicId)) throw new RpcError(RpcErrorCodes.busy, 'topic_archive_busy')
  store.database.transaction(() => {
    // If the group's topic of the moment is the one to go, another takes its place first, within
    // the same transaction.
    if (store.topics.forGroup(groupId)?.id === topicId) {
      // Two entries are enough: at most one of them is this topic.
      const next = store.groupTopics.list(groupId, { limit: 2 }).find(({ id }) => id !== topicId)
      if (next) store.groupTopics.switch(groupId, next.id)
      else store.groupTopics.create(groupId, store.groupTopics.current(groupId))
    }
    store.topics.archive(topicId)
  })
}
