/*
 * Drives the app in a browser through its chat screen, with the brain's answers given by handlers.
 * Each test starts the app with showApp, sets the handlers it cares about before or after the
 * start, then acts as a person would and checks what came of it. Promises that a test holds open
 * fix the order in which answers arrive, and brain.emit plays the events that the app receives. A
 * generated topic of 300 messages serves the tests about paging and scrolling.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import type { ChatSend } from '#contract/app/chat.ts'
import type { Message } from '#contract/chat/message.ts'

import { showApp, vesk } from '../app/testApp.tsx'
import type { BrainPeer } from '../base/rpc.ts'
import { exampleTask } from '../execution/exampleExecution.ts'
import { draw } from '../markdown/draw.tsx'

// With spy the real function still draws, while its calls are counted for the test about needless
// drawing.
vi.mock(import('../markdown/draw.tsx'), { spy: true })

// What the app leaves in localStorage would otherwise still be there for the next test.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

test('a conversation that could not be read is read again when the person asks', async () => {
  const { brain } = await showApp({}, (starting) => starting.handle('chat.history', () => Promise.reject(new Error('disk'))))
  await expect.element(page.getByRole('alert')).toHaveTextContent('This conversation could not be read.')
  // Replaced before the click, so the second reading succeeds with an empty conversation.
  brain.handle('chat.history', () => [])
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.element(page.getByRole('heading', { name: 'What would you like to do?' })).toBeVisible()
})

test('work that can’t be brought to an end is given up when the person says so', async () => {
  const { brain } = await showApp()
  brain.handle('runtime.forceRelease', ({ botId }) => {
    expect(botId).toBe(vesk.id)
    const health = { healthy: true, reason: null, botIds: [] }
    brain.emit('runtime.health', health)
    return health
  })
  // Waits until the app is up before the event goes out.
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toBeVisible()
  brain.emit('runtime.health', { healthy: false, reason: 'run_drain_failed', botIds: [vesk.id] })
  await page.getByRole('button', { name: 'Give up on it' }).click()
  // The dialog's button has the same name as the one that opened it, hence the search within the
  // dialog.
  await page.getByRole('dialog').getByRole('button', { name: 'Give up on it' }).click()
  await expect.element(page.getByText('The disk may be full', { exact: false })).not.toBeInTheDocument()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

const time = '2026-03-04T08:15:00.000Z'
/** A topic of 300 messages, of which the page reads a part at a time. */
const longTopic = Array.from({ length: 300 }, (_, index): Message => ({
  id: crypto.randomUUID(), conversationId: vesk.id, role: 'assistant', content: `Line ${index}`, status: 'done',
  runId: null, errorCode: null, usage: null, createdAt: time, updatedAt: time,
}))
const answerLongTopic = (brain: BrainPeer, untilOlder?: Promise<void>): void => {
  brain.handle('topics.switch', ({ botId, topicId }) => ({ id: topicId, kind: 'dm', botId, veskSessionFile: null, createdAt: time, updatedAt: time }))
  brain.handle('chat.history', async ({ before, limit = 200 }) => {
    // Only older pages wait; the newest one comes at once.
    if (before !== undefined) await untilOlder
    const end = before === undefined ? longTopic.length : longTopic.findIndex(({ id }) => id === before)
    return longTopic.slice(Math.max(0, end - limit), end)
  })
}
const line = (index: number) => page.getByText(`Line ${index}`, { exact: true })

test('earlier messages come when the person nears the beginning, and nothing jumps', async () => {
  const older = Promise.withResolvers<void>()
  await showApp({}, (brain) => answerLongTopic(brain, older.promise))
  await expect.element(line(299)).toBeInViewport()
  // The screen may still be taking its place, so somebody who wants to go there may have to try again.
  await expect.poll(() => {
    page.getByRole('group', { name: 'Vesk' }).element().scrollTo(0, -1_000_000)
    // Above 0 the line begins below the window's upper edge, so the scroll has taken hold.
    return line(200).element().getBoundingClientRect().top
  }).toBeGreaterThan(0)
  await expect.element(line(200)).toBeInViewport()
  older.resolve()
  await expect.element(line(100)).toBeInTheDocument()
  await expect.element(line(200)).toBeInViewport()
  await page.getByRole('button', { name: /^Go to the latest message/ }).click()
  await expect.element(line(299)).toBeInViewport()
})

test('a link leads to its message, however far back that is', async () => {
  const { brain } = await showApp({}, answerLongTopic)
  await expect.element(line(299)).toBeInViewport()
  brain.emit('ui.navigate', { botId: vesk.id, tab: 'topics', conversationId: vesk.id, messageId: longTopic[7]?.id })
  await expect.element(line(7)).toBeInViewport()
  await expect.element(line(299)).not.toBeInViewport()
})

test('whoever sends a message sees it, also from further up', async () => {
  await showApp({}, (brain) => {
    answerLongTopic(brain)
    // This promise never settles, so the message must show before the sending is confirmed.
    brain.handle('chat.send', () => new Promise(() => {}))
  })
  await expect.element(line(299)).toBeInViewport()
  line(220).element().scrollIntoView()
  await expect.element(line(299)).not.toBeInViewport()
  await page.getByRole('textbox', { name: 'Message Vesk' }).fill('Hello')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Hello')).toBeInViewport()
})

test('what was begun stays with its conversation, also what could not be sent meanwhile', async () => {
  const rosa = { ...vesk, id: crypto.randomUUID(), name: 'Rosa', isMain: false }
  const entry = { pinnedAt: null, groupId: null, hiddenAt: null, unread: false, lastReadAt: null }
  const refused = Promise.withResolvers<never>()
  await showApp({}, (brain) => {
    brain.handle('bots.list', () => [vesk, rosa])
    brain.handle('sidebar.list', () => ({ entries: [vesk, rosa].map(({ id }) => ({ ...entry, conversationKey: `dm:${id}` })), groups: [] }))
    brain.handle('chat.send', () => refused.promise)
  })
  const message = (name: string) => page.getByRole('textbox', { name: `Message ${name}` })
  const row = (name: string) => page.getByRole('navigation').getByRole('button', { name })
  await message('Vesk').fill('Hello')
  await userEvent.keyboard('{Enter}')
  // Typed while the first message is still on its way.
  await message('Vesk').fill('Half a thought')
  await row('Rosa').click()
  await expect.element(message('Rosa')).toHaveValue('')
  refused.reject(new Error('busy'))
  // Waits for the refusal to pass through; the empty catch keeps it from failing the test.
  await refused.promise.catch(() => {})
  await row('Vesk').click()
  // The refused message goes back in front of what was written since, on a line of its own.
  await expect.element(message('Vesk')).toHaveValue('Hello\nHalf a thought')
})

test('a new chat begins with its first message, and goes on in the topic that comes of it', async () => {
  const conversationId = crypto.randomUUID()
  const sent = vi.fn<(message: ChatSend) => void>()
  const { brain } = await showApp({}, (starting) => {
    // Any reading of a history gives this message, so the heading expected further down shows that
    // a new chat begins without one.
    starting.handle('chat.history', () => [{
      id: crypto.randomUUID(), conversationId: crypto.randomUUID(), role: 'user', content: 'Before', status: 'done',
      runId: null, errorCode: null, usage: null, createdAt: time, updatedAt: time,
    }])
    starting.handle('chat.send', (message) => {
      sent(message)
      const ids = { userMessageId: message.clientMessageId ?? '', assistantMessageId: crypto.randomUUID(), runId: crypto.randomUUID() }
      return { ...ids, conversationId }
    })
  })
  await expect.element(page.getByText('Before')).toBeVisible()
  brain.emit('ui.navigate', { view: 'new-chat', botId: vesk.id })
  await expect.element(page.getByRole('heading', { name: 'What would you like to do?' })).toBeVisible()
  for (const text of ['One', 'Two']) {
    await page.getByRole('textbox', { name: 'Message Vesk' }).fill(text)
    await userEvent.keyboard('{Enter}')
    await expect.element(page.getByText(text)).toBeVisible()
    // Waits until the handler has this text before the next is sent, since the second message
    // needs the conversationId that answers the first.
    await expect.poll(() => sent.mock.lastCall?.[0].text).toBe(text)
  }
  // Expects exactly two calls: the first asks for a new topic, the second names the one that came
  // back.
  expect(sent.mock.calls).toMatchObject([[{ newTopic: true }], [{ topicId: conversationId }]])
})

test('what is sent before the conversation has been read goes on in its topic', async () => {
  const topic = { id: crypto.randomUUID(), kind: 'dm' as const, botId: vesk.id, veskSessionFile: null, createdAt: time, updatedAt: time }
  const read = Promise.withResolvers<void>()
  const sent = vi.fn<(message: ChatSend) => void>()
  await showApp({}, (brain) => {
    // The current topic stays unknown until read resolves, which happens after the message has
    // been entered.
    brain.handle('topics.list', ({ currentOnly }) => (currentOnly ? read.promise.then(() => [topic]) : []))
    brain.handle('chat.send', (message) => {
      sent(message)
      const ids = { userMessageId: message.clientMessageId ?? '', assistantMessageId: crypto.randomUUID(), runId: crypto.randomUUID() }
      return { ...ids, conversationId: topic.id }
    })
  })
  await page.getByRole('textbox', { name: 'Message Vesk' }).fill('Good morning')
  await userEvent.keyboard('{Enter}')
  read.resolve()
  await expect.poll(() => sent.mock.lastCall?.[0]).toMatchObject({ text: 'Good morning', topicId: topic.id })
})

test('news of another Bot draws no reply of the open conversation again', async () => {
  // Reassigned later on; the handler reads the variable at each call and so gives the new name
  // then.
  let rosa = { ...vesk, id: crypto.randomUUID(), name: 'Rosa', isMain: false }
  const entry = { pinnedAt: null, groupId: null, hiddenAt: null, unread: false, lastReadAt: null }
  const { brain } = await showApp({}, (starting) => {
    starting.handle('bots.list', () => [vesk, rosa])
    starting.handle('sidebar.list', () => ({ entries: [vesk, rosa].map(({ id }) => ({ ...entry, conversationKey: `dm:${id}` })), groups: [] }))
    starting.handle('chat.history', () => [{
      id: vesk.id, conversationId: vesk.id, role: 'assistant', content: 'Good morning', status: 'done',
      runId: null, errorCode: null, usage: null, createdAt: time, updatedAt: time,
    }])
  })
  await expect.element(page.getByText('Good morning')).toBeVisible()
  // Counted once the reply is visible, so its own first drawing is included.
  const drawn = vi.mocked(draw).mock.calls.length
  rosa = { ...rosa, name: 'Rosalie' }
  brain.emit('bots.changed', { botId: rosa.id, reason: 'updated' })
  // The new name proves that the news arrived; without this wait the count might be compared too
  // early.
  await expect.element(page.getByRole('navigation').getByRole('button', { name: 'Rosalie' })).toBeVisible()
  expect(vi.mocked(draw)).toHaveBeenCalledTimes(drawn)
})

test('the pane beside a conversation gets wider at a press also when its edge was moved, and then as wide as it was', async () => {
  const { brain } = await showApp({}, (starting) => starting.handle('chat.history', () => longTopic.slice(0, 1)))
  await expect.element(line(0)).toBeVisible()
  brain.emit('execution.task.changed', exampleTask(1, 'Look around', { botId: vesk.id, conversationId: vesk.id }))
  await page.getByRole('button', { name: 'Tasks' }).click()
  const edge = page.getByRole('separator')
  edge.element().focus()
  await userEvent.keyboard('{ArrowLeft}')
  // This is the width after one step by key, and the one that must come back at the end.
  await expect.element(edge).toHaveAttribute('aria-valuenow', '436')
  await page.getByRole('button', { name: 'Make wider' }).click()
  await expect.element(edge).toHaveAttribute('aria-valuenow', '720')
  await page.getByRole('button', { name: 'Make narrower' }).click()
  await expect.element(edge).toHaveAttribute('aria-valuenow', '436')
})
