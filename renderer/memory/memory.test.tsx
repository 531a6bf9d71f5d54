/*
 * Two browser tests of the memory interface, run against a connected pair of peers in place of a
 * real Bot process. Each registers answers on the brain end, renders with the page end, and then
 * changes what the brain answers between clicks. The first goes through editing, a refused save,
 * removal and undo in MemoryScopeView; the second follows a notice below a message until it is
 * taken back.
 */
import '../kit/base.css'

import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import type { Message } from '#contract/chat/message.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import type { MemoryProposal } from '#contract/memory/proposal.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { type BrainPeer, RpcContext } from '../base/rpc.ts'
import { WorkspaceContext } from '../base/workspace.ts'
import { WorkspaceStore } from '../base/workspaceStore.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { answerMemories, exampleMemory, exampleProposal } from './exampleMemories.ts'
import { MemoryScopeView } from './MemoryScopeView.tsx'
import { MessageMemoryNotices } from './notices/MessageMemoryNotices.tsx'
import { MemoryNoticesContext, useMemoryNotices } from './notices/useMemoryNotices.ts'

// The language is fixed because the assertions look for English words. Clearing the storage
// afterwards also drops the keys of dismissed notices, which would otherwise outlive a test.
beforeEach(() => localStorage.setItem('veskbot.appearance', '{"language":"en","theme":"light"}'))
afterEach(() => localStorage.clear())

const workspace = new WorkspaceStore()
const connected = (peer: BrainPeer, shown: ReactNode) => (
  <RpcContext value={{ state: 'ready', consumeNavigation: () => {}, peer }}>
    <GallerySettings>
      <NavigationProvider><WorkspaceContext value={workspace}>{shown}</WorkspaceContext></NavigationProvider>
    </GallerySettings>
  </RpcContext>
)
const button = (name: string) => page.getByRole('button', { name, exact: true })
const person = { scope: 'user', ownerId: 'user' } as const

test('what the person writes stays while the list changes or refuses it, and a removal can be taken back', async () => {
  const [peer, brain] = connectedPeers(Methods, Events)
  const memory = exampleMemory('Likes tea', 'about_you', person)
  answerMemories(brain, [memory])
  await render(connected(peer, <MemoryScopeView owner={person} />))
  await page.getByText('Likes tea').click()
  const field = page.getByRole('textbox', { name: 'What to remember' })
  await field.fill('Likes green tea')

  // The memory vanishes from the list, and the change is announced, while the field holds unsaved
  // text. The field must survive that, and also the refusal that follows.
  answerMemories(brain, [])
  brain.emit('memory.changed', { ...person, botId: memory.botId, reason: 'removed' })
  brain.handle('memory.manage', () => {
    throw new RpcError(RpcErrorCodes.busy, 'memory_conflict')
  })
  await button('Save').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('changed meanwhile')
  await expect.element(field).toHaveValue('Likes green tea')

  // The memory exists again from here on, so that the rest of the test has something to remove and
  // bring back.
  answerMemories(brain, [memory])
  await userEvent.keyboard('{Escape}')
  await button('Try again').click()
  await button('What to do with this memory').click()
  await page.getByRole('menuitem', { name: 'Remove' }).click()
  await expect.element(page.getByText('Your Bots don’t know you yet')).toBeVisible()
  await button('Undo').click()
  await expect.element(page.getByText('Likes tea')).toBeVisible()
})

const at = new Date().toISOString()
const message: Message = {
  id: crypto.randomUUID(), conversationId: crypto.randomUUID(), role: 'assistant', content: '', status: 'done', runId: null, errorCode: null, usage: null, createdAt: at, updatedAt: at,
}

/**
 * A component of its own, since the hook needs the RpcContext that connected puts around it.
 */
function Noticed({ botId }: { botId: string }) {
  return <MemoryNoticesContext value={useMemoryNotices(botId)}><MessageMemoryNotices message={message} /></MemoryNoticesContext>
}

test('a message tells what was remembered of it, unless that is long ago, and what came of taking it back', async () => {
  const [peer, brain] = connectedPeers(Methods, Events)
  const of = { messageId: message.id, status: 'accepted' } as const
  // Ten minutes ahead makes the age negative, so the notice cannot count as old however slowly the
  // test runs. The second proposal below has a fixed early date and is dismissed at first sight.
  const fresh = exampleProposal('Likes tea', { ...of, createdAt: new Date(Date.now() + 600_000).toISOString() })
  const { botId } = fresh
  let undoable: MemoryProposal[] = [fresh, exampleProposal('Old news', { ...of, botId, createdAt: '2026-01-01T00:00:00.000Z' })]
  const bot = {
    id: botId, name: 'Rosa', isMain: true, category: 'chat', systemPrompt: '', avatarShape: 'cat', avatarColor: 'teal', avatarEyes: 'dot',
    modelProvider: null, modelId: null, thinkingLevel: 'off', createdAt: at, updatedAt: at,
  } as const
  brain.handle('bots.profile', () => ({ bot, memories: [], proposals: [], undoable, permissionOverrides: {} }))
  // Taking back is a memory.resolve with accept false, and 'rejected' is the status that the store
  // reads as success. Emptying the list matters too, as the store reads the profile again after
  // every answer.
  brain.handle('memory.resolve', () => {
    undoable = []
    return { proposal: { ...fresh, status: 'rejected' }, memory: null }
  })
  await render(connected(peer, <Noticed botId={botId} />))
  await expect.element(page.getByText('Likes tea')).toBeVisible()
  // This counts at once and does not wait, so it has to follow the line that waits for 'Likes
  // tea': by then the lists have arrived.
  expect(page.getByText('Old news').elements()).toHaveLength(0)
  await button('Undo').click()
  // The result still shows although no proposal is left, because the feedback itself remembers
  // which message it belongs to.
  await expect.element(page.getByRole('status')).toHaveTextContent('Taken back.')
  expect(page.getByText('Likes tea').elements()).toHaveLength(0)
})
