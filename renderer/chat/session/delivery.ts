import { chatAddition, type ChatAdditionMode } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'

import type { BrainPeer } from '../../base/rpc.ts'
import type { Outgoing } from '../../common/composerDrafts.ts'
import { failureCode } from '../../common/failureText.ts'

/** How a message reaches a Bot that is at work: added to its run, or by itself once that has ended. */
export type SendMode = ChatAdditionMode | 'queue'

/** A run that is at work, and when it is to take a message. */
export interface RunTarget {
  botId: string
  topicId: string
  runId: string
  mode: ChatAdditionMode
}

/** A message as it is shown until the brain has answered. */
export function ownMessage({ id, text, stored }: Outgoing, conversationId = '', run?: RunTarget): Message {
  const now = new Date().toISOString()
  return {
    id,
    conversationId,
    role: 'user',
    content: text,
    status: 'done',
    runId: run?.runId ?? null,
    errorCode: null,
    usage: run ? { chatAddition: { requestId: id, mode: run.mode, state: 'queued' } } : null,
    attachments: [...stored],
    createdAt: now,
    updatedAt: now,
  }
}

/** The files of a message, as the brain takes them. */
export const filesOf = ({ files, stored }: Outgoing) => ({
  ...(files.length > 0 && { attachments: files.map(({ input }) => input) }),
  ...(stored.length > 0 && { attachmentIds: stored.map(({ id }) => id) }),
})

/** Files are made readable before the brain answers, which may mean to draw many pages. */
export const patienceFor = ({ files, stored }: Outgoing): { timeoutMs?: number } => (files.length + stored.length > 0 ? { timeoutMs: 110_000 } : {})

/** Adds a message to a run, and gives it as it was taken; nothing when the run takes none any more. */
export function addToRun(peer: BrainPeer, run: RunTarget, outgoing: Outgoing): Promise<Message | undefined> {
  const { botId, topicId } = run
  return addition(
    () => peer.call('chat.append', { ...run, requestId: outgoing.id, text: outgoing.text, ...filesOf(outgoing) }, patienceFor(outgoing)),
    () => peer.call('chat.appendStatus', { botId, topicId, requestId: outgoing.id }),
  )
}

/** What `add` gives, or what an earlier attempt has added; nothing when the run takes no message any more. */
export async function addition(add: () => Promise<Message>, status: () => Promise<{ message: Message | null }>): Promise<Message | undefined> {
  try {
    return await add()
  } catch (error) {
    const code = failureCode(error)
    if (code === 'append_unavailable') return undefined
    // An earlier answer was lost on its way.
    const { message } = code === 'append_duplicate' ? await status() : {}
    if (!message || !chatAddition(message)) throw error
    return message
  }
}
