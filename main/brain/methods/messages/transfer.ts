import { createHash } from 'node:crypto'

import type { ChatSend, ChatSent } from '#contract/app/chat.ts'
import { type AttachmentInput, AttachmentInputSchema } from '#contract/attachments/attachment.ts'
import { MAX_ATTACHMENTS } from '#contract/attachments/limits.ts'
import { MAX_HANDOFF, type MessageForward, messageForward, type TransferDestination, type TransferReceipt } from '#contract/chat/forward.ts'
import type { Message } from '#contract/chat/message.ts'
import { MessageQuoteSchema } from '#contract/chat/quote.ts'
import { recordedFact } from '#contract/chat/usage.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { Brain } from '../../brain.ts'
import { readAttachment } from '../../engine/attachments.ts'
import { chat as chatOf } from '../../engine/chat.ts'
import { announceGroup } from '../../services/groups/announceGroup.ts'
import { handoff as words } from '../../words/handoff.ts'
import { defineMethods } from '../handlers.ts'
import { askModel } from './askModel.ts'

type Target = Pick<ChatSend, 'botId' | 'groupId' | 'topicId' | 'newTopic'>

interface Source {
  conversationId: string
  messageIds: readonly string[]
}

/** Much more than this no model reads with attention. */
const MAX_TEXT = 60_000

/** Hands messages on to another Bot, which answers them in a topic of its own, or to a group. */
export const methods = defineMethods((brain) => {
  const { store } = brain
  const receiptOf = (requestId: string): TransferReceipt | null => {
    const message = store.messages.get(requestId)
    if (!message || !messageForward(message)) return null
    const { conversationId } = message
    const { botId, groupId } = store.topics.get(conversationId) ?? {}
    return { requestId, state: 'done', conversationId, ...(botId && { botId }), ...(groupId && { groupId }) }
  }
  const making = new Map<string, Promise<TransferReceipt>>()
  const sendTo = async (requestId: string, destination: TransferDestination, send: (target: Target) => ChatSent | Promise<ChatSent>): Promise<TransferReceipt> => {
    const sent = async (target: Target): Promise<TransferReceipt> => {
      const { conversationId } = await send(target)
      const { botId, groupId } = target
      return { requestId, state: 'done', conversationId, ...(botId && { botId }), ...(groupId && { groupId }) }
    }
    if (destination.kind === 'bot') return sent({ botId: destination.botId, newTopic: true })
    if (destination.kind === 'group') return sent({ groupId: destination.groupId, topicId: destination.topicId })
    const underWay = making.get(requestId) ?? begin(destination)
    making.set(requestId, underWay)
    return underWay.finally(() => making.delete(requestId))

    /** A group that its first message never reached is of no use. */
    async function begin({ kind: _kind, ...group }: Extract<TransferDestination, { kind: 'newGroup' }>): Promise<TransferReceipt> {
      const { id: groupId } = store.groups.create(group)
      try {
        const receipt = await sent({ groupId })
        announceGroup(brain, groupId, 'created')
        return receipt
      } catch (error) {
        store.groups.remove(groupId)
        throw error
      }
    }
  }
  return {
    'messages.selection': (source) => {
      const { messages, forward } = read(brain, source)
      return { hash: hashOf(forward), count: messages.length, previewForward: forward, attachmentCount: filesOf(messages).length }
    },
    'messages.handoff': async ({ language, ...source }, { signal }) => {
      const { messages, forward } = read(brain, source)
      const text = forward.messages.map((message) => `${message.role === 'user' ? 'Person' : message.sender}:\n${message.text}`).join('\n\n')
      const instructions = `${words.instructions} ${words.language[language]}`
      const summary = await askModel(brain, { conversationId: source.conversationId, instructions, text }, signal)
      return { text: summary.trim().slice(0, MAX_HANDOFF), limited: forward.truncated ?? false, sourceCount: messages.length }
    },
    'messages.transfer': async ({ requestId, selectionHash, destination, note, handoffSummary, ...source }) => {
      const before = receiptOf(requestId)
      if (before) return before
      const { messages, forward } = read(brain, source)
      if (hashOf(forward) !== selectionHash) throw new RpcError(RpcErrorCodes.busy, 'message_selection_changed')
      const attachments = await Promise.all(filesOf(messages).slice(0, MAX_ATTACHMENTS).map(({ id }) => asInput(brain, id)))
      const content = { text: note ?? '', ...(attachments.length > 0 && { attachments }) }
      const handedOn = { ...forward, ...(note !== undefined && { note }), ...(handoffSummary !== undefined && { summary: handoffSummary }) }
      return sendTo(requestId, destination, (target) => chatOf(brain).send({ ...target, clientMessageId: requestId, ...content }, handedOn))
    },
    'messages.transferStatus': ({ requestId }) => receiptOf(requestId),
  }
})

/** The messages in their order, and how they are kept with the one that hands them on. */
function read({ store }: Brain, { conversationId, messageIds }: Source): { messages: readonly Message[]; forward: MessageForward } {
  const topic = store.topics.get(conversationId)
  const found = [...new Set(messageIds)].map((id) => store.messages.get(id))
  const messages = found.flatMap((message) => (message?.conversationId === conversationId && message.status !== 'streaming' ? message : []))
  if (!topic || messages.length < found.length) throw new RpcError(RpcErrorCodes.invalidParams, 'message_selection_unavailable')
  messages.sort((a, b) => a.createdAt.localeCompare(b.createdAt))
  const nameOf = (botId: string | null | undefined): string => (store.bots.get(botId ?? '')?.name ?? 'Vesk Bot').slice(0, 200)
  const share = Math.floor(MAX_TEXT / messages.length)
  const forward: MessageForward = {
    source: { chat: nameOf(topic.botId), ...(topic.title && { topic: topic.title }) },
    messageCount: messages.length,
    messages: messages.map((message) => {
      const { role, createdAt, content, attachments = [] } = message
      const quote = MessageQuoteSchema.safeParse(recordedFact(message, 'messageQuote')).data
      return {
        role,
        sender: role === 'user' ? 'user' : nameOf(message.botId ?? topic.botId),
        at: createdAt,
        text: content.slice(0, share),
        attachments: attachments.map(({ name }) => ({ name })),
        ...(quote && { quoted: { ...(quote.sender && { sender: quote.sender }), text: quote.content } }),
      }
    }),
    ...(messages.some(({ content }) => content.length > share) && { truncated: true }),
  }
  return { messages, forward }
}

const filesOf = (messages: readonly Message[]) => messages.flatMap(({ attachments = [] }) => attachments)

const hashOf = (forward: MessageForward): string => createHash('sha256').update(JSON.stringify(forward)).digest('hex')

/** A copy for whoever gets it: each Bot's files lie in a folder of its own. */
async function asInput(brain: Brain, id: string): Promise<AttachmentInput> {
  const { metadata, bytes } = await readAttachment(brain, id)
  const { kind, name, mimeType } = metadata
  return AttachmentInputSchema.parse({ kind, name, mimeType, data: (await bytes()).toString('base64') })
}
