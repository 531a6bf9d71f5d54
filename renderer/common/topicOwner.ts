/*
 * Gives the topics of a Bot and of a group one interface, so that callers need not know which they
 * handle. Each factory closes over its owner's id and turns the shared operations into that
 * owner's RPC methods. The `view` and `newTopic` members make no call; they only describe the
 * screen to show. Group topics are also reshaped on listing, to fit the type that both owners
 * return.
 */
import type { SidebarKey } from '#contract/sidebar/sidebar.ts'
import type { Topic } from '#contract/topics/methods.ts'

import type { ChatView } from '../base/navigation.ts'
import type { BrainPeer } from '../base/rpc.ts'

export interface TopicPage {
  archived: boolean
  query?: string
  before?: string | undefined
  limit: number
}

interface CallOptions {
  signal?: AbortSignal
  timeoutMs?: number
}

/** Whose topics they are: what can be done with them is the same for a Bot and a group. */
export interface TopicOwner {
  /** The conversation that they are all part of. */
  key: SidebarKey
  list: (peer: BrainPeer, page: TopicPage, options: CallOptions) => Promise<Topic[]>
  /**
   * Renaming takes no options, so unlike the other calls it cannot be given a signal or time
   * limit.
   */
  rename: (peer: BrainPeer, topicId: string, title: string) => Promise<unknown>
  archive: (peer: BrainPeer, topicId: string, options?: CallOptions) => Promise<unknown>
  restore: (peer: BrainPeer, topicId: string, options?: CallOptions) => Promise<unknown>
  /** Makes it the current one. */
  open: (peer: BrainPeer, topicId: string, options?: CallOptions) => Promise<unknown>
  /** Shows a topic that is or becomes the current one. */
  view: (topicId: string) => ChatView
  newTopic: () => ChatView
}

export const topicsOfBot = (botId: string): TopicOwner => ({
  key: `dm:${botId}`,
  list: (peer, page, options) => peer.call('topics.list', { botId, ...page }, options),
  rename: (peer, topicId, title) => peer.call('topics.rename', { botId, topicId, title }),
  archive: (peer, topicId, options) => peer.call('topics.archive', { botId, topicId }, options),
  restore: (peer, topicId, options) => peer.call('topics.restore', { botId, topicId }, options),
  open: (peer, topicId, options) => peer.call('topics.switch', { botId, topicId }, options),
  view: (topicId) => ({ name: 'chat', botId, topicId }),
  // Each call makes a fresh draft id, so two new topics are never the same view.
  newTopic: () => ({ name: 'chat', botId, draftId: crypto.randomUUID() }),
})

export const topicsOfGroup = (groupId: string): TopicOwner => ({
  key: `group:${groupId}`,
  async list(peer, page, options) {
    const topics = await peer.call('groups.topics.list', { groupId, ...page }, options)
    // Fields that only group topics have are taken out by name, and the rest is passed on. The
    // primary folder's id goes over into `workplaceFolderId`.
    return topics.map(({ folders, primaryFolderId, workspaceRevision: _revision, messageCount: _count, workplaceBusy: _busy, ...topic }) => {
      // The primary folder may be absent from the list; then the id is still given, but no name.
      const folder = folders.find(({ id }) => id === primaryFolderId)
      return { ...topic, workplaceFolderId: primaryFolderId, ...(folder && { workplaceFolderName: folder.name }) }
    })
  },
  rename: (peer, topicId, title) => peer.call('groups.topics.rename', { groupId, topicId, title }),
  archive: (peer, topicId, options) => peer.call('groups.topics.archive', { groupId, topicId }, options),
  restore: (peer, topicId, options) => peer.call('groups.topics.restore', { groupId, topicId }, options),
  open: (peer, topicId, options) => peer.call('groups.topics.switch', { groupId, topicId }, options),
  // The topic id is not part of a group's view, so it is `open` that settles which topic is
  // current.
  view: () => ({ name: 'chat', groupId }),
  newTopic: () => ({ name: 'chat', groupId, draftId: crypto.randomUUID() }),
})
