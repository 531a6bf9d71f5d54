import '../kit/base.css'

import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { type BrainPeer, RpcContext } from '../base/rpc.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { AboutPanel } from './AboutPanel.tsx'
import { FeedbackPanel } from './FeedbackPanel.tsx'

// The queries below look for English words, so the language has to be stored before a panel is
// rendered.
beforeEach(() => localStorage.setItem('veskbot.appearance', '{"language":"en","theme":"light"}'))
afterEach(() => {
  localStorage.clear()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * Without a peer the key is left out of the context value altogether, not set to undefined.
 */
const connected = (peer: BrainPeer | undefined, panel: ReactNode) => (
  <RpcContext value={{ state: 'ready', consumeNavigation: () => {}, ...(peer && { peer }) }}>
    <GallerySettings>{panel}</GallerySettings>
  </RpcContext>
)
const button = (name: string) => page.getByRole('button', { name, exact: true })

test('components are shown some at a time and found by their licence, once the brain can tell them', async () => {
  const [peer, brain] = connectedPeers(Methods, Events)
  const { rerender } = await render(connected(undefined, <AboutPanel />))
  await expect.element(page.getByRole('alert')).toBeVisible()

  // The peer is there now, but the brain has no handlers yet, so the error has to stay until
  // somebody tries again.
  await rerender(connected(peer, <AboutPanel />))
  await expect.element(page.getByRole('alert')).toBeVisible()
  brain.handle('app.getInfo', () => ({ version: '1.4.0:abc', platform: 'linux', dataDir: '/', veskVersion: '0.9' }))
  // Odd indexes get MIT and even ones ISC, which makes 65 of each among the 130.
  brain.handle('app.dependencies', () =>
    Array.from({ length: 130 }, (_, index) => ({ name: `part-${index}`, version: '1', license: index % 2 ? 'MIT' : 'ISC' })),
  )
  await button('Try again').click()
  await expect.element(page.getByText('v1.4.0 · vesk 0.9')).toBeVisible()
  expect(page.getByRole('alert').elements()).toHaveLength(0)

  await page.getByText('130 open-source components').click()
  const rows = (): number => page.getByRole('listitem').elements().length
  const counts = [rows()]
  for (let press = 0; press < 2; press += 1) {
    await button('Show more').click()
    counts.push(rows())
  }
  // 65 components match, yet 60 rows are expected: a search begins again with the first portion.
  // Had the list stayed fully open, all 65 would show.
  await page.getByRole('searchbox').fill('mit')
  expect([...counts, rows()]).toEqual([60, 120, 130, 60])
})

test('a report is sent only when the person has seen where it goes', async () => {
  const [peer, brain] = connectedPeers(Methods, Events)
  const sent = vi.fn(() => null)
  brain.handle('app.openFeedback', sent)
  brain.handle('app.getInfo', () => ({ version: '1.4.0:abc', platform: 'linux', dataDir: '/', veskVersion: '0.9' }))
  const copied = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  await render(connected(peer, <FeedbackPanel />))

  await page.getByLabelText('What went wrong?').fill(' It stops ')
  // A description alone is not enough, as the title is still empty; copying works all the same.
  await expect.element(button('Report a problem')).toBeDisabled()
  await button('Copy report').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('Copied')
  expect(copied.mock.calls).toEqual([['VeskBot v1.4.0 · linux\n\n\nIt stops']])

  await page.getByLabelText('Title').fill('Stops')
  // An owner that begins with a hyphen and an empty name do not make a repository, so the button
  // stays disabled.
  await page.getByLabelText('Code repository').fill('-me/')
  await expect.element(button('Report a problem')).toBeDisabled()
  await page.getByLabelText('Code repository').fill('me/mine')
  await button('Report a problem').click()
  // The title changes after the first press, so the button is pressed again. Neither press may
  // send anything; only the button that opens the browser does, and with the later title.
  await page.getByLabelText('Title').fill('Stops early')
  await button('Report a problem').click()
  expect(sent).not.toHaveBeenCalled()
  await button('Open in browser').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('The report is open in your browser')
  expect(sent).toHaveBeenCalledExactlyOnceWith(
    { repository: 'me/mine', title: 'Stops early', description: 'It stops', confirmed: true },
    expect.anything(),
  )
})

test.each([
  ['saved', 'The logs were exported'],
  ['canceled', 'No logs were exported'],
  ['failed', 'That didn’t work. Try again.'],
])('logs can be exported without a brain: %s', async (answer, text) => {
  // The export goes through the desktop bridge on the global object, which is why it has to work
  // with no peer.
  vi.stubGlobal('veskbot', { exportLogs: async () => answer })
  await render(connected(undefined, <FeedbackPanel />))
  await button('Export logs').click()
  await expect.element(page.getByRole('status')).toHaveTextContent(text)
})
