/*
 * Tests approval cards in a real browser with a peer pair in place of the application's
 * connection. `showCards` renders two pending requests and records the answers that arrive; its
 * `refresh` then marks the answered ones as allowed. The tests steer failures from outside and
 * check what a double click or the keyboard sends, and where the focus ends up.
 */
import '../kit/base.css'

import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import type { Approval } from '#contract/approvals/approval.ts'
import type { ApprovalAnswer } from '#contract/approvals/methods.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { ApprovalCard } from './ApprovalCard.tsx'

const id = crypto.randomUUID()
/**
 * Expires a minute after the file is loaded, so the request is still open while the tests run.
 */
const request: Approval = {
  id, botId: id, runId: id, messageId: id, conversationId: id, toolCallId: 'call', category: 'run_command', risk: 'normal', title: 'Run a command',
  command: 'npm test', facts: [{ kind: 'program', value: 'npm' }], canRemember: true, isolation: { available: true }, status: 'pending', remembered: false,
  expiresAt: new Date(Date.now() + 60_000).toISOString(), createdAt: '2026-03-04T08:00:00.000Z', resolvedAt: null,
}

async function showCards(answer: (given: ApprovalAnswer) => Promise<void>) {
  const [peer, brain] = connectedPeers(Methods, Events)
  const answered = vi.fn<(given: ApprovalAnswer) => void>()
  brain.handle('approvals.resolve', async (given) => {
    // Recorded before the test's own answer can throw, so a failed attempt counts as a call too.
    answered(given)
    await answer(given)
    return { ok: true }
  })
  function Cards() {
    // The second request differs only in its id. That lets a test tell an answer to the first from
    // one that slipped through to its neighbour.
    const [open, setOpen] = useState([request, { ...request, id: crypto.randomUUID() }])
    const refresh = async (): Promise<void> => {
      const ids = new Set(answered.mock.calls.map(([given]) => given.id))
      setOpen((known) => known.map((one) => (ids.has(one.id) && !failing ? { ...one, status: 'allowed' } : one)))
    }
    return open.map((approval) => <ApprovalCard key={approval.id} approval={approval} refresh={refresh} />)
  }
  // Stands below the component that reads it, which works because `refresh` runs only after this
  // line.
  let failing = false
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en' }))
  await render(
    <GallerySettings>
      <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
        <NavigationProvider><Cards /></NavigationProvider>
      </RpcContext>
    </GallerySettings>,
  )
  return { answered, fail: (next: boolean) => (failing = next) }
}

test('a double click answers one request, and the next one that takes its place stays', async () => {
  const { answered } = await showCards(async () => {})
  await userEvent.dblClick(page.getByRole('button', { name: 'Allow once' }).first())
  await expect.element(page.getByText('Allowed')).toBeVisible()
  // The second click of the pair must reach neither request: two calls here would mean that it was
  // answered twice or that the other card was hit.
  expect(answered).toHaveBeenCalledOnce()
  await expect.element(page.getByRole('button', { name: 'Allow once' })).toBeEnabled()
})

test('a request is answered by keyboard, also after a failure, and leaves the focus where it was', async () => {
  let isBroken = true
  const { answered, fail } = await showCards(async () => {
    // Breaks the answer itself, while `fail` keeps `refresh` from settling the card. Both are
    // needed, because the id is already recorded when this throws.
    if (isBroken) throw new Error('disk')
  })
  fail(true)
  page.getByRole('button', { name: 'Always allow' }).first().element().focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Your answer didn’t arrive.')
  isBroken = false
  fail(false)
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Allowed')).toBeVisible()
  // The first attempt was recorded as well, so only the last call is compared.
  expect(answered).toHaveBeenLastCalledWith({ id, conversationId: id, decision: 'allow', remember: true })
  // The pressed button is gone once the card is settled; the focus has moved to the frame of the
  // same card.
  expect(document.activeElement?.id).toBe(`approval-${id}`)
})
