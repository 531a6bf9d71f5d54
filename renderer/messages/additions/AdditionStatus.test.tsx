/*
 * Checks in a real browser page what `AdditionStatus` says and offers for a queued and for an
 * unsent message. `show` renders it with one end of a connected pair of peers and hands back the
 * other, on which a test answers calls, along with the drafts that it can fill and read.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import type { ChatAddition } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { RpcContext } from '../../base/rpc.ts'
import { ComposerDrafts, directDraftKey, DraftsContext } from '../../common/composerDrafts.ts'
import { connectedPeers } from '../../common/testPeers.ts'
import { GallerySettings } from '../../gallery/GallerySettings.tsx'
import { AdditionStatus } from './AdditionStatus.tsx'

/**
 * One id serves as message, conversation, run and request, so it turns up in several places of the
 * expected call.
 */
const [id, botId] = [crypto.randomUUID(), crypto.randomUUID()]

/**
 * `runId` must be that of the message, or the component ignores the activity; the phase is what
 * leads to "after the current step".
 */
const working = { runActivity: { botId, runId: id, messageId: id, phase: 'executing_tool', tool: 'run_command', startedAt: 0 } } as const
const live = { getSnapshot: () => working, subscribe: () => () => {} }

async function show(state: ChatAddition['state'], mode: ChatAddition['mode'] = 'steer') {
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en' }))
  // Sent 75 seconds ago, which is shown as 1 minute. Anything from 60 to 119 seconds reads the
  // same, so a slow start doesn't break the test.
  const message: Message = {
    id, conversationId: id, role: 'user', content: 'Make it blue', status: 'done', runId: id, errorCode: null,
    usage: { chatAddition: { requestId: id, mode, state } },
    createdAt: new Date(Date.now() - 75_000).toISOString(), updatedAt: '2026-03-04T08:00:00.000Z',
  }
  const [peer, brain] = connectedPeers(Methods, Events)
  const drafts = new ComposerDrafts()
  await render(
    <GallerySettings>
      <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
        <DraftsContext value={drafts}>
          <AdditionStatus message={message} target={{ botId }} live={live} />
        </DraftsContext>
      </RpcContext>
    </GallerySettings>,
  )
  return { brain, drafts }
}

test('a message that waits says for what, and can wait for the end instead, unless that comes too late', async () => {
  const { brain } = await show('queued')
  // The refused call is what makes "Too late to change" appear.
  const change = vi.fn(() => Promise.reject(new Error('gone')))
  brain.handle('chat.appendMode', change)
  await expect.element(page.getByText('On its way to the Bot (after the current step) · 1 min')).toBeVisible()
  await page.getByRole('button', { name: 'Wait until it is done' }).click()
  await expect.element(page.getByText('Too late to change')).toBeVisible()
  // `show` defaults to "steer", so the button asks for the other mode.
  expect(change).toHaveBeenCalledWith({ botId, topicId: id, requestId: id, mode: 'followUp' }, expect.anything())
})

test('a message that nobody read comes back below what was begun, once', async () => {
  const { drafts } = await show('unsent')
  // The draft has to be there before the click, to show that the message is added below it and
  // doesn't replace it.
  drafts.write(directDraftKey(botId, id), { text: 'And' })
  await page.getByRole('button', { name: 'Put back to edit' }).click()
  expect(drafts.read(directDraftKey(botId, id)).text).toBe('And\nMake it blue')
  await expect.element(page.getByRole('button')).not.toBeInTheDocument()
})
