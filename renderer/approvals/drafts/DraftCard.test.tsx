/*
 * Drives the draft card in a browser against a scripted other side. `showDraft` connects the
 * peers, renders the card and gives a test two levers: the `answer` callback decides what an
 * attempt to resolve the draft returns or throws, and `tell` reports a change made elsewhere. Both
 * end in the same `status` variable that the handlers read, so later readings agree with what was
 * last answered or told.
 */
import '../../kit/base.css'

import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import type { Approval } from '#contract/approvals/approval.ts'
import type { DraftMetadata, DraftStatus } from '#contract/drafts/draft.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { NavigationProvider } from '../../base/NavigationProvider.tsx'
import { RpcContext } from '../../base/rpc.ts'
import { connectedPeers } from '../../common/testPeers.ts'
import { GallerySettings } from '../../gallery/GallerySettings.tsx'
import { ApprovalCard } from '../ApprovalCard.tsx'

const id = crypto.randomUUID()
const at = '2026-03-04T08:00:00.000Z'
const draft: DraftMetadata = {
  identity: 'bot', target: '#team', connectorId: id, tool: 'post_message', revision: 1, catalogVersion: 1, contentDigest: 'a'.repeat(64), contentLength: 5,
  editable: true, canRememberTarget: true,
}
/**
 * Expires a minute after this module loads, so both tests have to be through by then; past it the
 * card no longer offers its buttons.
 */
const request: Approval = {
  id, botId: id, runId: id, messageId: id, conversationId: id, toolCallId: 'call', category: 'send_out', risk: 'normal', title: 'Post', facts: [],
  canRemember: false, isolation: { available: true }, status: 'pending', remembered: false, draft, expiresAt: new Date(Date.now() + 60_000).toISOString(), createdAt: at, resolvedAt: null,
}

async function showDraft(answer: (given: unknown) => DraftStatus) {
  const [peer, brain] = connectedPeers(Methods, Events)
  let status: DraftStatus = 'pending'
  brain.handle('drafts.status', async () => ({ status }))
  brain.handle('drafts.get', async () => ({ approvalId: id, botId: id, conversationId: id, draft, edited: false, status, createdAt: at, expiresAt: request.expiresAt, resolvedAt: null, content: 'Hello' }))
  // A throw in `answer` leaves `status` as it was and reaches the card as a failed call.
  brain.handle('drafts.resolve', async (given) => {
    status = answer(given)
    return { ok: true, status }
  })
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en' }))
  await render(
    <GallerySettings>
      <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
        <NavigationProvider><ApprovalCard approval={request} refresh={async () => {}} /></NavigationProvider>
      </RpcContext>
    </GallerySettings>,
  )
  // The assignment inside the argument runs before the event goes out, so a reading set off by the
  // event finds the new status.
  return { tell: (next: DraftStatus) => brain.emit('drafts.changed', { approvalId: id, conversationId: id, status: (status = next) }) }
}

/**
 * Exact, because `Edit` would otherwise match `Discard edits` as well.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })

test('a draft is read, edited and sent once, and what was typed outlives an answer that did not count', async () => {
  const given: unknown[] = []
  // One is taken off per attempt; the third attempt finds none and succeeds. The first is reported
  // as invalid content. The second leaves the outcome uncertain until the status is read again as
  // pending, which turns the error into `failed`, hence 'was not sent'.
  const failures = [new RpcError(RpcErrorCodes.draftContentInvalid, 'draft_content_invalid'), new RpcError(RpcErrorCodes.closed, 'Peer disposed')]
  await showDraft((resolution) => {
    given.push(resolution)
    const failure = failures.shift()
    if (failure) throw failure
    return 'sent'
  })
  await expect.element(button('Send')).toBeDisabled()
  await button('Show the content').click()
  await button('Edit').click()
  await userEvent.keyboard('{End} all')
  for (const reason of ['too long', 'was not sent']) {
    await button('Send').click()
    await expect.element(page.getByRole('alert')).toHaveTextContent(reason)
    await expect.element(page.getByRole('textbox')).toHaveValue('Hello all')
  }
  await page.getByRole('checkbox').click()
  await button('Send').click()
  await expect.element(page.getByText('Sent', { exact: true })).toBeVisible()
  expect(given.at(-1)).toEqual({ approvalId: id, action: 'send', content: 'Hello all', rememberTarget: true })
})

test('discarded edits are not sent, and nothing is left to answer once somebody else did', async () => {
  const { tell } = await showDraft(() => 'sent')
  await button('Show the content').click()
  await button('Edit').click()
  await userEvent.keyboard('{End} all')
  await button('Discard edits').click()
  await expect.element(page.getByText('Hello', { exact: true })).toBeVisible()
  tell('discarded')
  await expect.element(page.getByText('Not sent')).toBeVisible()
  await expect.element(button('Send')).not.toBeInTheDocument()
})
