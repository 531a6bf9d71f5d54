/*
 * Renders a text with two web images in a browser, while handlers on the other one of two
 * connected peers answer for the brain. It follows the images from an unfinished text, for which
 * nothing may be asked, through a refusal and a failed load to an image that opens in a dialog.
 */
import '../kit/base.css'

import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { RpcContext } from '../base/rpc.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { Markdown } from './Markdown.tsx'

const GIF = 'R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAUwAOw=='
const ids = { botId: crypto.randomUUID(), messageId: crypto.randomUUID() }

test('an image on the web shows when the person asks for it, and the brain lets it', async () => {
  const [peer, brain] = connectedPeers(Methods, Events)
  // Only an address with "map" in it is allowed, so one text shows both cases: map.png gets a
  // button to load it, pixel.gif a disabled one.
  const status = vi.fn(({ url }: { url: string }) => ({ allowed: url.includes('map') }))
  const cancel = vi.fn(() => ({ ok: true }) as const)
  brain.handle('chat.externalImageStatus', status)
  brain.handle('chat.cancelExternalImage', cancel)
  brain.handle('chat.loadExternalImage', () => ({ status: 'not_image' }))
  const view = (settled: boolean) => (
    <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
      <GallerySettings>
        <Markdown {...ids} settled={settled} text={'![Map](https://example.com/map.png) ![Pixel](https://example.com/pixel.gif)\n\nEnd'} />
      </GallerySettings>
    </RpcContext>
  )
  const { rerender } = await render(view(false))
  // Waiting for the last paragraph proves that the text has been drawn. Otherwise the next check
  // could pass just because nothing was there yet.
  await expect.element(page.getByText('End')).toBeVisible()
  expect(status).not.toHaveBeenCalled()
  await rerender(view(true))
  await expect.element(page.getByRole('button', { name: 'Not allowed' })).toBeDisabled()
  const button = page.getByRole('button', { name: 'Load image' })
  await button.click()
  await expect.element(page.getByText('There is no image at this address.')).toBeVisible()
  // The call crosses the peers and may arrive later than the message shows, so this tries until it
  // has come.
  await vi.waitFor(() => expect(cancel).toHaveBeenCalledOnce())

  // From here on the same request is answered with an image, so the next click also shows that a
  // failed load can be tried again.
  brain.handle('chat.loadExternalImage', () => ({ status: 'loaded', image: { mimeType: 'image/gif', data: GIF } }))
  await button.click()
  await page.getByRole('button', { name: 'View Map' }).click()
  await expect.element(page.getByRole('dialog', { name: 'Map' })).toBeVisible()
})
