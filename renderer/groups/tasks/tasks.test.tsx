/*
 * Tries the tasks pane in a real browser against handlers in place of the brain. `show` registers
 * the common answers first and those of a test after them, then renders `Pane`, which keeps the
 * open thread. The tests cover a message that got no answer, ending a task with a reply, and a
 * link to a thread without a task.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { useState } from 'react'

import type { Message } from '#contract/chat/message.ts'
import type { GroupTask } from '#contract/groups/task.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import type { BrainPeer } from '../../base/rpc.ts'
import { GallerySettings } from '../../gallery/GallerySettings.tsx'
import { exampleGroup, exampleMembers } from '../exampleGroup.ts'
import { ExamplePlace } from '../ExamplePlace.tsx'
import { exampleGroupTask, playTasks } from './exampleTasks.ts'
import { GroupTasksPane } from './GroupTasksPane.tsx'

const members = exampleMembers('Rosa', 'Anna')
const group = exampleGroup(members)

function Pane({ first }: { first?: string | undefined }) {
  const [threadId, open] = useState(first)
  return <GroupTasksPane group={group} members={members} threadId={threadId} open={open} />
}

async function show(tasks: GroupTask[], prepare?: (brain: BrainPeer) => void, first?: string) {
  // Written before the first render, since the tests find buttons and fields by their English
  // names.
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en' }))
  const play = (brain: BrainPeer): void => {
    playTasks(brain, tasks)
    prepare?.(brain)
  }
  await render(<GallerySettings><ExamplePlace group={group} members={members} prepare={play}><Pane first={first} /></ExamplePlace></GallerySettings>)
}

test('a word to a member stays until it was sent, and is not sent twice when nobody answered', async () => {
  const sent = vi.fn<(id: string | undefined) => void>()
  await show([exampleGroupTask(group, 1, 'Count the pictures')], (brain) => brain.handle('chat.send', ({ clientMessageId, text, threadId, topicId }) => {
    sent(clientMessageId)
    // The call is counted before this check, so the first one times out and the second gets
    // through.
    if (sent.mock.calls.length === 1) throw new RpcError(RpcErrorCodes.timeout, 'Request timed out')
    expect({ text, threadId, topicId }).toMatchObject({ text: 'And the videos', threadId: topicId })
    return { userMessageId: clientMessageId ?? '', assistantMessageId: group.id, runId: group.id, conversationId: threadId ?? '', groupId: group.id }
  }))
  await page.getByRole('button', { name: /Count the pictures/ }).click()
  const field = page.getByRole('textbox', { name: 'Message to Anna' })
  await field.fill('And the videos')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('There was no answer')).toBeVisible()
  // A timeout leaves it open whether the message arrived, so the text must stay for another try.
  await expect.element(field).toHaveValue('And the videos')
  await page.getByRole('button', { name: 'Send' }).click()
  await expect.element(page.getByText('Anna has your message.')).toBeVisible()
  await expect.element(field).toHaveValue('')
  // Two calls with one id: a set of size 1 means that the second was a repeat and not a new
  // message.
  expect(new Set(sent.mock.calls.map(([id]) => id)).size).toBe(1)
})

test('a task ends with one of its member’s replies as the result', async () => {
  const tasks = [exampleGroupTask(group, 1, 'Count the pictures')]
  const reply = (id: string, content: string, changes: Partial<Message> = {}): Message => ({
    id, conversationId: tasks[0]!.threadConversationId, botId: members[1]!.id, role: 'assistant', content, status: 'done', runId: null, errorCode: null, usage: null,
    createdAt: tasks[0]!.createdAt, updatedAt: tasks[0]!.createdAt, ...changes,
  })
  // One finished reply and one that was aborted; only the first may be offered as a result.
  const replies = [reply(crypto.randomUUID(), 'There are 14'), reply(crypto.randomUUID(), 'I stop here', { status: 'aborted' })]
  const ended = vi.fn<(request: unknown) => void>()
  await show(tasks, (brain) => {
    brain.handle('groups.tasks.history', () => ({ messages: replies, nextBefore: null }))
    brain.handle('groups.tasks.resolve', (request) => {
      ended(request)
      // Replaces the entry that `playTasks` reads, so the next reading finds the task closed. The
      // activity must go too: `taskState` calls a done task that still runs finishing, and the
      // text expected below would not come.
      return (tasks[0] = { ...tasks[0]!, status: request.status, summary: request.summary, activity: undefined })
    })
  })
  await page.getByRole('button', { name: /Count the pictures/ }).click()
  await page.getByRole('button', { name: 'Mark as done' }).click()
  const dialog = page.getByRole('dialog', { name: 'Mark as done' })
  // No reply is chosen yet, and the dialog can't end the task without one.
  await expect.element(dialog.getByRole('button', { name: 'Mark as done' })).toBeDisabled()
  await dialog.getByRole('combobox').click()
  await expect.element(page.getByRole('option', { name: /I stop here/ })).not.toBeInTheDocument()
  await page.getByRole('option', { name: /There are 14/ }).click()
  await dialog.getByRole('button', { name: 'Mark as done' }).click()
  await expect.element(dialog).not.toBeInTheDocument()
  await expect.element(page.getByText('Done · Anna')).toBeVisible()
  expect(ended).toHaveBeenCalledWith(expect.objectContaining({ resultMessageId: replies[0]!.id, summary: 'There are 14', confirmed: true }))
})

test('a link to a thread whose task is gone says so, and leads to the others', async () => {
  // A random id matches no task, so `useThreadTask` gives `null` and not a failure.
  await show([exampleGroupTask(group, 1, 'Count the pictures')], undefined, crypto.randomUUID())
  await expect.element(page.getByRole('alert')).toHaveTextContent('This group or task is no longer there.')
  await page.getByRole('button', { name: 'Back to the tasks' }).click()
  await expect.element(page.getByRole('button', { name: /Count the pictures/ })).toBeVisible()
})
