/*
 * Answers the chat calls: sending and appending messages, reading history, showing and opening
 * attachments, and aborting runs. Sends, appends and aborts go to the chat and run engines made
 * for this brain, while history and additions are read from the message store and passed through
 * liveMessage on their way out. Attachments are looked up by id through readAttachment, and the
 * calls for external images are mixed in from their own module.
 */
import { join } from 'node:path'

import { ImageContentSchema, type ImageContent } from '#contract/attachments/attachment.ts'
import { chatAddition } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { Brain } from '../../brain.ts'
import { readAttachment } from '../../engine/attachments.ts'
import { chat as chatOf } from '../../engine/chat.ts'
import { liveMessage } from '../../engine/liveMessage.ts'
import { openOrReveal } from '../../engine/openOrReveal.ts'
import { runs as runsOf } from '../../engine/runs.ts'
import { defineMethods } from '../handlers.ts'
import { externalImages } from './externalImages.ts'

export const methods = defineMethods((brain) => {
  const { store } = brain
  const runs = runsOf(brain)
  const chat = chatOf(brain)

  const asItIs = (message: Message): Message => liveMessage(brain, message)
  // Gives a message only if it lies in the named topic, the topic belongs to the named Bot and
  // chatAddition accepts it. A mismatch gives undefined, and each caller decides what that means:
  // an error for appendMode, the state absent for appendStatus.
  const additionOf = ({ botId, topicId, requestId }: { botId: string; topicId: string; requestId: string }): Message | undefined => {
    const message = store.messages.get(requestId)
    const isHere = message?.conversationId === topicId && store.topics.get(topicId)?.botId === botId
    return isHere && chatAddition(message) ? asItIs(message) : undefined
  }
  return {
    ...externalImages(brain),
    'chat.send': (message) => chat.send(message),
    'chat.append': (request) => chat.append(request),
    'chat.appendMode': ({ mode, ...ids }) => {
      const addition = additionOf(ids)
      if (!addition) throw new RpcError(RpcErrorCodes.busy, 'append_unavailable')
      return chat.setAdditionMode(addition, mode)
    },
    'chat.appendStatus': (ids) => {
      // Asked before the store, so that a request still being prepared is not reported as absent.
      if (chat.isPreparing(ids.requestId)) return { state: 'preparing', message: null }
      const message = additionOf(ids)
      return message ? { state: 'accepted', message } : { state: 'absent', message: null }
    },
    'chat.history': ({ botId, groupId, threadId, topicId, before, limit }) => {
      const current = (): string | undefined =>
        (botId !== undefined ? store.topics.currentDmIfPresent(botId) : groupId !== undefined ? store.topics.forGroup(groupId) : undefined)?.id
      // The most exact id wins: the thread, then the topic, then the current topic of the Bot or
      // group. If both botId and groupId come, the Bot decides. A Bot or group without a topic yet
      // gets an empty list, not an error.
      const id = threadId ?? topicId ?? current()
      return id === undefined ? [] : store.messages.list(id, { before, limit }).map(asItIs)
    },
    'chat.attachment': ({ id }) => readImage(brain, id),
    // The page scales what it gets.
    'chat.attachmentPreview': ({ id }) => readImage(brain, id),
    'chat.openAttachment': async ({ id }, { signal }) => {
      const { file } = await readAttachment(brain, id)
      // The bots folder is the one root handed along, and the signal lets a cancelled call reach
      // the opening.
      await openOrReveal(brain, file, [join(brain.dataDir, 'bots')], signal)
      return { ok: true }
    },
    'chat.revealAttachment': async ({ id }, { signal }) => {
      const { file } = await readAttachment(brain, id)
      await brain.host.revealPath({ path: file, allowedRoots: [join(brain.dataDir, 'bots')] }, signal)
      return { ok: true }
    },
    'chat.abort': ({ runId }) => {
      runs.abort(runId)
      return { ok: true }
    },
  }
})

async function readImage(brain: Brain, id: string): Promise<ImageContent> {
  const { metadata, bytes } = await readAttachment(brain, id)
  // Checked before bytes is called, so another kind of file is refused without asking for its
  // content.
  if (metadata.kind !== 'image') throw new RpcError(RpcErrorCodes.attachmentInvalid, 'attachment_no_image')
  const { mimeType } = metadata
  // The contract has the last word: a type or content it does not accept throws here.
  return ImageContentSchema.parse({ type: 'image', mimeType, data: (await bytes()).toString('base64') })
}
