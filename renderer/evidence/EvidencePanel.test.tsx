/*
 * Renders the panel on a pair of connected peers, where show() plays the server with a list
 * function that each test supplies. The tests check that a refresh keeps open and earlier records
 * in place, and that a page with a foreign record is refused.
 */
import '../kit/base.css'

import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import type { ReviewSummary } from '#contract/changes/review.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { RpcContext } from '../base/rpc.ts'
import { WorkspaceContext } from '../base/workspace.ts'
import { WorkspaceStore } from '../base/workspaceStore.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { EvidencePanel } from './EvidencePanel.tsx'
import { exampleReviews, exampleTopic, id } from './exampleEvidence.ts'

const [example] = exampleReviews

/**
 * The list function receives the cursor, which is undefined for the first page, and is wrapped in
 * a spy so that readings can be counted. Handlers are set before rendering because the panel reads
 * as soon as it is open.
 */
function show(list: (before: string | undefined) => { items: ReviewSummary[]; next: string | null }) {
  const [peer, brain] = connectedPeers(Methods, Events)
  const read = vi.fn(list)
  brain.handle('reviewExecutions.list', ({ before }) => read(before))
  brain.handle('reviewExecutions.get', (wanted) => ({ ...example!, id: wanted.id }))
  const screen = render(
    <GallerySettings>
      <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
        <WorkspaceContext value={new WorkspaceStore()}><EvidencePanel {...exampleTopic} expanded /></WorkspaceContext>
      </RpcContext>
    </GallerySettings>,
  )
  return { brain, read, screen }
}

const review = (number: number): ReviewSummary => ({ ...example!, id: id(number) })
/**
 * A locator is resolved anew at each use, so this one serves before and after a refresh.
 */
const rows = page.getByRole('button', { name: /^Reviewed/ })

test('a Bot at work folds nothing that is being read, and earlier records stay in the list', async () => {
  // The second page repeats review 1 beside review 2. The repeated record must appear once, hence
  // two rows and not three.
  const { brain, read, screen } = show((before) => (before ? { items: [review(1), review(2)], next: null } : { items: [review(1)], next: id(1) }))
  await screen
  await page.getByRole('button', { name: 'Earlier reviews' }).click()
  await expect.element(rows.nth(1)).toBeVisible()
  expect(rows.elements()).toHaveLength(2)
  await rows.nth(1).click()
  await expect.element(page.getByText('Files reviewed: 7, findings: 2')).toBeVisible()

  const before = read.mock.calls.length
  // Three changes arrive at once, followed by the end of a run in another conversation. Two more
  // readings are expected, one for each of the two pages loaded: the burst counts as one refresh.
  for (let count = 0; count < 3; count++) brain.emit('review.execution.changed', { ...exampleTopic, id: id(1) })
  brain.emit('chat.done', { botId: id(99), conversationId: id(99), runId: id(99), messageId: id(99), stopReason: 'stop' })
  await expect.poll(() => read.mock.calls.length).toBe(before + 2)
  await expect.element(page.getByText('Files reviewed: 7, findings: 2')).toBeVisible()
  expect(rows.elements()).toHaveLength(2)
})

test('records of another conversation are shown to nobody', async () => {
  // Review 1 does belong to the topic, yet it must not be shown either, because the page is
  // refused as a whole.
  const { screen } = show(() => ({ items: [review(1), { ...review(2), conversationId: id(77) }], next: null }))
  await screen
  await expect.element(page.getByRole('alert')).toHaveTextContent('That could not be read.')
  expect(rows.elements()).toHaveLength(0)
})
