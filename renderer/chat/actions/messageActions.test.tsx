import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import type { ChatSend } from '#contract/app/chat.ts'
import type { Message } from '#contract/chat/message.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { showApp, vesk } from '../../app/testApp.tsx'

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  localStorage.clear()
})

const message = (role: 'user' | 'assistant', content: string, minute: number): Message => {
  const at = `2026-03-04T08:0${minute}:00.000Z`
  return { id: crypto.randomUUID(), conversationId: vesk.id, role, content, status: 'done', runId: null, errorCode: null, usage: null, createdAt: at, updatedAt: at }
}

test('a message is quoted in the next one, and several are copied in their order', async () => {
  const [question, answer] = [message('user', 'Where to?', 1), message('assistant', 'To the mountains', 2)]
  const sent = vi.fn<(sending: ChatSend) => void>()
  const copied = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  await showApp({}, (brain) => {
    brain.handle('chat.history', () => [question, answer])
    brain.handle('chat.send', (sending) => {
      sent(sending)
      return { userMessageId: sending.clientMessageId ?? '', assistantMessageId: crypto.randomUUID(), runId: crypto.randomUUID() }
    })
  })
  const reply = page.getByRole('article', { name: 'Vesk' })
  await reply.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Quote' }).click()
  await userEvent.keyboard('How long?{Enter}')
  await expect.poll(() => sent.mock.lastCall?.[0]).toMatchObject({ text: 'How long?', replyToMessageId: answer.id })

  await reply.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Select messages' }).click()
  await page.getByRole('checkbox').first().click()
  await page.getByRole('toolbar', { name: '2 selected' }).getByRole('button', { name: 'Copy' }).click()
  expect(copied).toHaveBeenCalledWith('You:\nWhere to?\n\nVesk:\nTo the mountains')
  await expect.element(page.getByRole('checkbox')).not.toBeInTheDocument()
})

test('a conversation begins anew from a message, which waits in the field of the new topic', async () => {
  const [question, answer] = [{ ...message('user', 'Where to?', 1), runId: vesk.id }, { ...message('assistant', 'To the sea', 2), runId: vesk.id }]
  const topicId = crypto.randomUUID()
  const begun = vi.fn<(request: { requestId: string }) => void>()
  await showApp({}, (brain) => {
    brain.handle('chat.history', (topic) => (topic.topicId === topicId ? [{ ...message('assistant', 'Hello', 0), conversationId: topicId }] : [question, answer]))
    brain.handle('chat.retryPreview', () => ({ hash: '0'.repeat(64), restoreFiles: true, fileCount: 2 }))
    brain.handle('chat.retryFromMessage', (request) => {
      begun(request)
      throw new RpcError(RpcErrorCodes.timeout, 'late')
    })
    brain.handle('chat.retryStatus', ({ requestId }) => ({ requestId, state: 'done', conversationId: topicId }))
    brain.handle('chat.retryDraft', ({ conversationId }) => (conversationId === topicId ? { text: 'Where to?', attachments: [] } : null))
  })
  await page.getByRole('article', { name: 'Vesk' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Go on from here anew…' }).click()
  await expect.element(page.getByText('2 files go back to what they were then.')).toBeVisible()
  await page.getByRole('button', { name: 'Begin anew' }).click()
  await page.getByRole('button', { name: 'See what became of it' }).click()
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toHaveValue('Where to?')
  expect(begun).toHaveBeenCalledOnce()
  expect(begun.mock.lastCall?.[0]).toMatchObject({ messageId: question.id })
})
