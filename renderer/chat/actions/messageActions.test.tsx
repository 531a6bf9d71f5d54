/*
 * Runs the app in a browser against handlers that answer in the brain's place, and tries quoting,
 * copying, beginning anew and forwarding from a message's context menu. Each test registers its
 * handlers before the interface is used, then checks the request that was sent, the screen that
 * follows, or both. Handlers that answer by topic let a test see that the app has moved to another
 * conversation.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import type { ChatSend } from '#contract/app/chat.ts'
import type { Message } from '#contract/chat/message.ts'
import type { Group } from '#contract/groups/group.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { showApp, vesk } from '../../app/testApp.tsx'

// The clipboard spy and whatever the app put into localStorage would otherwise carry over into the
// next test.
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  localStorage.clear()
})

/**
 * The minute has to be a single digit, as it is put behind a fixed 0: 2 gives 08:02, while 12
 * would give 08:012, which is no valid time. Different minutes give the messages their order.
 */
const message = (role: 'user' | 'assistant', content: string, minute: number): Message => {
  const at = `2026-03-04T08:0${minute}:00.000Z`
  return { id: crypto.randomUUID(), conversationId: vesk.id, role, content, status: 'done', runId: null, errorCode: null, usage: null, createdAt: at, updatedAt: at }
}

test('a message is quoted in the next one, and several are copied in their order', async () => {
  const [question, answer] = [message('user', 'Where to?', 1), message('assistant', 'To the mountains', 2)]
  const sent = vi.fn<(sending: ChatSend) => void>()
  // Keeps the text from the real clipboard and records it for the check below.
  const copied = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  await showApp({}, (brain) => {
    brain.handle('chat.history', () => [question, answer])
    brain.handle('chat.send', (sending) => {
      sent(sending)
      // Hands the client's own message id back, so that the answer refers to the message that was
      // just sent.
      return { userMessageId: sending.clientMessageId ?? '', assistantMessageId: crypto.randomUUID(), runId: crypto.randomUUID() }
    })
  })
  const reply = page.getByRole('article', { name: 'Vesk' })
  await reply.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Quote' }).click()
  // No field is clicked first: the keys arrive only if quoting has put the focus into the message
  // field.
  await userEvent.keyboard('How long?{Enter}')
  await expect.poll(() => sent.mock.lastCall?.[0]).toMatchObject({ text: 'How long?', replyToMessageId: answer.id })

  await reply.click({ button: 'right' })
  // Selecting begins with the answer already chosen, so one more tick, on the question, makes two.
  await page.getByRole('menuitem', { name: 'Select messages' }).click()
  await page.getByRole('checkbox').first().click()
  await page.getByRole('toolbar', { name: '2 selected' }).getByRole('button', { name: 'Copy' }).click()
  // The answer was chosen first, yet the question is copied first, because the selection sorts by
  // creation time: 08:01 comes before 08:02.
  expect(copied).toHaveBeenCalledWith('You:\nWhere to?\n\nVesk:\nTo the mountains')
  // The checkboxes go away after copying, which shows that selecting has ended.
  await expect.element(page.getByRole('checkbox')).not.toBeInTheDocument()
})

test('a conversation begins anew from a message, which waits in the field of the new topic', async () => {
  // Both messages carry the same run id, which ties the answer to its question.
  const [question, answer] = [{ ...message('user', 'Where to?', 1), runId: vesk.id }, { ...message('assistant', 'To the sea', 2), runId: vesk.id }]
  const topicId = crypto.randomUUID()
  const begun = vi.fn<(request: { requestId: string }) => void>()
  await showApp({}, (brain) => {
    // Only the new topic has the greeting as its history; any other topic gets the original pair.
    brain.handle('chat.history', (topic) => (topic.topicId === topicId ? [{ ...message('assistant', 'Hello', 0), conversationId: topicId }] : [question, answer]))
    brain.handle('chat.retryPreview', () => ({ hash: '0'.repeat(64), restoreFiles: true, fileCount: 2 }))
    brain.handle('chat.retryFromMessage', (request) => {
      // The request is recorded before the timeout is thrown, so it counts as sent although its
      // answer is lost. The status handler below then reports the same request id as done,
      // together with the new topic.
      begun(request)
      throw new RpcError(RpcErrorCodes.timeout, 'late')
    })
    brain.handle('chat.retryStatus', ({ requestId }) => ({ requestId, state: 'done', conversationId: topicId }))
    // The draft exists for the new topic alone, so finding its text in the field shows that the
    // app went there.
    brain.handle('chat.retryDraft', ({ conversationId }) => (conversationId === topicId ? { text: 'Where to?', attachments: [] } : null))
  })
  await page.getByRole('article', { name: 'Vesk' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Go on from here anew…' }).click()
  await expect.element(page.getByText('2 files go back to what they were then.')).toBeVisible()
  await page.getByRole('button', { name: 'Begin anew' }).click()
  await page.getByRole('button', { name: 'See what became of it' }).click()
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toHaveValue('Where to?')
  // After the timeout the app has to ask for the status and must not begin a second time.
  expect(begun).toHaveBeenCalledOnce()
  // The menu was opened on the answer, yet the request names the question, since that is the
  // message to be asked anew.
  expect(begun.mock.lastCall?.[0]).toMatchObject({ messageId: question.id })
})

test('a message is handed on with a summary of the work, to where the person then is', async () => {
  const answer = message('assistant', 'To the sea', 2)
  const topicId = crypto.randomUUID()
  const sent = vi.fn<(transfer: object) => void>()
  await showApp({}, (brain) => {
    // The text 'Handed on' exists only in the target topic, so seeing it later proves the
    // navigation.
    brain.handle('chat.history', (topic) => (topic.topicId === topicId ? [{ ...message('user', 'Handed on', 3), conversationId: topicId }] : [answer]))
    const forwarded = { role: 'assistant' as const, sender: 'Vesk', at: answer.createdAt, text: answer.content, attachments: [] }
    brain.handle('messages.selection', () => ({
      hash: '0'.repeat(64), count: 1, attachmentCount: 0, previewForward: { source: { chat: 'Vesk' }, messageCount: 1, messages: [forwarded] },
    }))
    brain.handle('messages.handoff', () => ({ text: 'The sea it is', limited: false, sourceCount: 1 }))
    brain.handle('messages.transfer', (transfer) => {
      sent(transfer)
      // The dialog needs the state 'done' to leave, and takes the topic to open from this
      // conversation id.
      return { requestId: transfer.requestId, state: 'done', botId: vesk.id, conversationId: topicId }
    })
  })
  await page.getByRole('article', { name: 'Vesk' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Forward…' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('combobox', { name: 'To' }).click()
  await page.getByRole('option', { name: 'Vesk' }).click()
  await dialog.getByRole('button', { name: 'Write a summary' }).click()
  // Waiting matters here: a transfer sent before the summary has arrived would go out without it.
  await expect.element(dialog.getByText('The sea it is')).toBeVisible()
  await dialog.getByRole('button', { name: 'Forward' }).click()
  await expect.element(page.getByText('Handed on')).toBeVisible()
  expect(sent.mock.lastCall?.[0]).toMatchObject({ messageIds: [answer.id], handoffSummary: 'The sea it is' })
})

test('a message is handed on to a group', async () => {
  const answer = message('assistant', 'To the sea', 2)
  const sent = vi.fn<(transfer: object) => void>()
  const at = answer.createdAt
  // The second member has a random id that matches no Bot in the list, so the group's avatar is
  // also drawn with a member that cannot be found.
  const members = [vesk.id, crypto.randomUUID()].map((botId, position) => ({ botId, position, joinedAt: at }))
  const group: Group = {
    id: crypto.randomUUID(), name: 'Sailors', coordinatorBotId: vesk.id, announcement: '', autoRoundLimit: 8, externalAgentStepContext: true, paused: false,
    workplace: { kind: 'coordinator' }, members, conversationId: crypto.randomUUID(), createdAt: at, updatedAt: at,
  }
  await showApp({}, (brain) => {
    brain.handle('groups.list', () => [group])
    brain.handle('chat.history', () => [answer])
    brain.handle('messages.selection', () => ({ hash: '0'.repeat(64), count: 1, attachmentCount: 0, previewForward: { source: { chat: 'Vesk' }, messageCount: 1, messages: [] } }))
    brain.handle('messages.transfer', (transfer) => {
      sent(transfer)
      // With 'pending' the dialog does not navigate, so this test looks at the request alone.
      return { requestId: transfer.requestId, state: 'pending' }
    })
  })
  await page.getByRole('article', { name: 'Vesk' }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Forward…' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('combobox', { name: 'To' }).click()
  // Searching inside the group named 'Groups' also checks that the option is listed under that
  // heading.
  await page.getByRole('group', { name: 'Groups' }).getByRole('option', { name: 'Sailors' }).click()
  await dialog.getByRole('button', { name: 'Forward' }).click()
  // A group's topic is its own conversation, taken from the group and not from the receipt.
  await expect.poll(() => sent.mock.lastCall?.[0]).toMatchObject({ destination: { kind: 'group', groupId: group.id, topicId: group.conversationId } })
})
