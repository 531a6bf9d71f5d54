/*
 * Follows the offer through one whole course: the hint appears, summing up in place fails, a new
 * topic succeeds, and the offer is dismissed there. The handlers record the calls, so that their
 * order and the conversation they name can be checked at the end.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'

import type { Message } from '#contract/chat/message.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { showApp, vesk } from '../../app/testApp.tsx'

const at = '2026-03-04T08:15:00.000Z'
const message = (role: 'user' | 'assistant', content: string): Message => ({
  id: crypto.randomUUID(), conversationId: vesk.id, role, content, status: 'done', errorCode: null, runId: null, usage: null, createdAt: at, updatedAt: at,
})

test('a long conversation is summed up where it is or in a new topic, and the hint stays away once it was read', async () => {
  const topicId = crypto.randomUUID()
  const compacted = vi.fn<(fork: boolean) => void>()
  const read = vi.fn()
  await showApp({}, (brain) => {
    // Both histories hold an assistant message, without which no offer would be made in either
    // topic.
    brain.handle('chat.history', (topic) =>
      topic.topicId === topicId ? [{ ...message('assistant', 'They like tea'), conversationId: topicId }] : [message('user', 'Tea'), message('assistant', 'Yes')],
    )
    brain.handle('chat.contextHint', ({ conversationId, dismiss }) => {
      // The same call asks for the hint and dismisses it; only dismissals are recorded, so plain
      // questions do not disturb the count.
      if (dismiss) read(conversationId)
      return { show: !dismiss }
    })
    brain.handle('chat.compact', ({ conversationId, fork }) => {
      compacted(fork)
      // This exact message makes the offer say that there is nothing to sum up, in place of its
      // general failure text.
      if (!fork) throw new RpcError(RpcErrorCodes.busy, 'session_unavailable')
      return { conversationId: fork ? topicId : conversationId }
    })
  })
  const offer = page.getByRole('region', { name: 'Sum up the conversation' })
  await expect.element(offer).toHaveTextContent('has become long')
  await offer.getByRole('button', { name: 'Sum it up' }).click()
  await expect.element(offer.getByRole('alert')).toHaveTextContent('nothing to sum up')
  await offer.getByRole('button', { name: 'Go on in a new topic' }).click()
  await expect.element(page.getByText('They like tea')).toBeVisible()
  expect(compacted.mock.calls).toEqual([[false], [true]])
  await offer.getByRole('button', { name: 'Dismiss' }).click()
  await expect.element(offer).not.toBeInTheDocument()
  // The offer followed the app into the new topic, so the dismissal has to name that one and not
  // the first conversation.
  expect(read).toHaveBeenCalledExactlyOnceWith(topicId)
})
