/*
 * Checks in a real browser that two quick clicks make a single request, and that its error goes
 * away when the button gets another file. A connected pair of peers stands in for the application,
 * with a handler that refuses every request as unsupported.
 */
import '../kit/base.css'

import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { RpcContext } from '../base/rpc.ts'
import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { RevealFileButton } from './RevealFileButton.tsx'
import { connectedPeers } from './testPeers.ts'

const first = { attachmentId: crypto.randomUUID(), messageId: crypto.randomUUID() }

test('a file is shown once for two clicks, and what went wrong is said until another file is there', async () => {
  const [peer, brain] = connectedPeers(Methods, Events)
  const reveal = vi.fn((): Promise<never> => Promise.reject(new RpcError(RpcErrorCodes.unsupported, 'unsupported')))
  brain.handle('chat.revealAttachment', reveal)
  const button = (source: typeof first) => (
    <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
      <GallerySettings><RevealFileButton source={source} /></GallerySettings>
    </RpcContext>
  )
  const { rerender } = await render(button(first))
  const element = page.getByRole('button').element()
  // Clicking the element directly puts both clicks in the same turn, with no wait for the button
  // to be enabled again between them.
  if (element instanceof HTMLElement) {
    element.click()
    element.click()
  }
  await expect.element(page.getByRole('alert')).toBeVisible()
  expect(reveal).toHaveBeenCalledOnce()
  // Another attachment id makes another key, so the button is mounted anew; the alert must be gone
  // at once, without waiting.
  await rerender(button({ ...first, attachmentId: crypto.randomUUID() }))
  expect(page.getByRole('alert').elements()).toEqual([])
  await expect.element(page.getByRole('button')).toBeEnabled()
})
