/*
 * Turns a bare conversation id into the view that shows it. Groups are searched before Bots, and
 * for both kinds the owners already in hand come before those that must be listed page by page.
 * Group and Bot searches share one set of searched ids, so an owner that turns up again on a
 * listed page costs no second search. The first match ends the work; when nothing matches, the
 * promise rejects.
 */
import type { GroupMethods } from '#contract/groups/methods.ts'
import type { GroupTaskMethods } from '#contract/groups/taskMethods.ts'
import type { Methods } from '#contract/methods.ts'

import type { Caller } from './caller.ts'
import { locateGroupThread, type ThreadTarget } from './locateGroupThread.ts'
import { firstFound, optional, PAGE, pages } from './owners.ts'

type Asked = Pick<typeof GroupMethods, 'groups.list'> & Pick<typeof GroupTaskMethods, 'groups.tasks'> & Pick<Methods, 'bots.list' | 'topics.list' | 'chat.history'>

/** Where the chat screen shows a conversation. */
export type ConversationTarget =
  | { name: 'chat'; groupId: string }
  | ThreadTarget
  | { name: 'chat'; botId: string; topicId?: string }

interface Known {
  bots: readonly { id: string }[]
  groups: readonly { id: string; conversationId: string }[]
}

/**
 * Finds who owns a conversation of which only the id is known, with what the window knows already first, and with the
 * Bot before all others that the caller takes for the owner.
 */
export async function locateConversation(
  peer: Caller<Asked>,
  conversationId: string,
  signal: AbortSignal,
  { bots, groups }: Known,
  likelyBotId?: string,
): Promise<ConversationTarget> {
  const searched = new Set<string>()
  const unsearched = <Owner extends { id: string }>(owners: readonly Owner[]): Owner[] => owners.filter(({ id }) => !searched.has(id))

  const inGroups = async (owners: Known['groups']): Promise<ConversationTarget | undefined> => {
    // A group's own conversation is compared for all owners, even searched ones, since that needs
    // no call; only the threads of its tasks do.
    const group = owners.find((owner) => owner.conversationId === conversationId)
    if (group) return { name: 'chat', groupId: group.id }
    const rest = unsearched(owners)
    const thread = await locateGroupThread(peer, rest, conversationId, signal)
    for (const { id } of rest) searched.add(id)
    return thread
  }
  const inBots = (owners: Known['bots']): Promise<ConversationTarget | undefined> =>
    firstFound(unsearched(owners), signal, ({ id }) => {
      // The list was filtered before the first search started, so marking here cannot drop an
      // owner from the running batch.
      searched.add(id)
      return locateInBot(peer, id, conversationId, signal)
    })

  signal.throwIfAborted()
  const known = await inGroups(groups)
  if (known) return known
  // A brain without `groups.list` yields one undefined page, which counts as empty, and the search
  // goes on to the Bots.
  for await (const page of pages((before) => optional(peer.call('groups.list', { ...before, limit: PAGE })))) {
    signal.throwIfAborted()
    const found = await inGroups(page ?? [])
    if (found) return found
  }
  // The likely Bot is searched alone, then skipped in `bots` because it is already marked.
  const near = (likelyBotId && (await inBots([{ id: likelyBotId }]))) || (await inBots(bots))
  if (near) return near
  for await (const page of pages((before) => peer.call('bots.list', { ...before, limit: PAGE }))) {
    signal.throwIfAborted()
    const found = await inBots(page)
    if (found) return found
  }
  throw new Error('Conversation owner unavailable')
}

async function locateInBot(
  peer: Caller<Asked>,
  botId: string,
  conversationId: string,
  signal: AbortSignal,
): Promise<ConversationTarget | undefined> {
  for await (const topics of pages((before) => optional(peer.call('topics.list', { botId, ...before, limit: PAGE })))) {
    signal.throwIfAborted()
    // Without topics to list, a single message of the Bot's history has to tell; an empty history
    // means no match.
    if (!topics) {
      const [message] = await peer.call('chat.history', { botId, limit: 1 })
      signal.throwIfAborted()
      return message?.conversationId === conversationId ? { name: 'chat', botId } : undefined
    }
    if (topics.some((topic) => topic.id === conversationId && topic.botId === botId && topic.kind === 'dm')) {
      return { name: 'chat', botId, topicId: conversationId }
    }
  }
  return undefined
}
