/*
 * Checks how UpdatesProvider feeds both the panel and the corner notice, first from the desktop
 * updater and then from the brain. The fake updater answers actions with one promise and pushes
 * states to its listeners, so a test decides which arrives first. Rerendering the same tree with
 * another open flag adds or removes the panel while the provider keeps its state.
 */
import '../kit/base.css'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import type { AppUpdateResult } from '#contract/app/release.ts'
import type { DesktopUpdateAction, DesktopUpdateState } from '#contract/desktop/updates.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { RpcContext } from '../base/rpc.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { UpdateNotice } from './UpdateNotice.tsx'
import { UpdatesPanel } from './UpdatesPanel.tsx'
import { UpdatesProvider } from './UpdatesProvider.tsx'

beforeEach(() => localStorage.setItem('veskbot.appearance', '{"language":"en","theme":"light"}'))
afterEach(() => localStorage.clear())

/**
 * The notice flag is false here and true in the downloading state, so an idle state that wrongly
 * won would also take the notice away.
 */
const idle: DesktopUpdateState = { phase: 'idle', currentVersion: '1.4.0', installable: true, notice: false }
const downloading: DesktopUpdateState = { ...idle, phase: 'downloading', version: '1.5.0', percent: 40, notice: true }

/**
 * Every action gets the same promise, whatever it is; run only records which actions were asked
 * for. States that come later have to go through push, which calls the listeners at once.
 */
function createUpdater(answer: Promise<DesktopUpdateState>) {
  const listeners = new Set<(state: DesktopUpdateState) => void>()
  return {
    run: vi.fn((_action: DesktopUpdateAction['action']) => answer),
    onState(listener: (state: DesktopUpdateState) => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    push: (state: DesktopUpdateState) => listeners.forEach((listener) => listener(state)),
  }
}

/**
 * One pair serves the whole file, so each case that needs the brain sets its handlers anew before
 * it renders.
 */
const [peer, brain] = connectedPeers(Methods, Events)
const tree = (updater: ReturnType<typeof createUpdater>, open: boolean) => (
  <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
    <GallerySettings>
      <UpdatesProvider bridge={updater}>
        {open && <UpdatesPanel />}
        <UpdateNotice />
      </UpdatesProvider>
    </GallerySettings>
  </RpcContext>
)
const notice = page.getByRole('region', { name: 'App update' })

test('a pushed state is newer than the first answer, and the open panel takes the place of the notice', async () => {
  const first = Promise.withResolvers<DesktopUpdateState>()
  const updater = createUpdater(first.promise)
  const { rerender } = await render(tree(updater, false))
  // The push comes while the first answer is still open. The idle answer that follows is older
  // news and must not replace the 40 percent.
  updater.push(downloading)
  first.resolve(idle)
  await expect.element(notice.getByRole('progressbar')).toHaveAttribute('value', '40')

  await rerender(tree(updater, true))
  await expect.element(page.getByText('You have version 1.4.0')).toBeVisible()
  expect(notice.elements()).toHaveLength(0)
  // Opening the panel during a download must not start a check, so the question for the state is
  // still the only call.
  expect(updater.run.mock.calls).toEqual([['state']])
  await rerender(tree(updater, false))
  await expect.element(notice).toBeVisible()
  await notice.getByRole('button', { name: 'Stop' }).click()
  expect(updater.run).toHaveBeenLastCalledWith('cancel')
})

test('the panel looks for a new version as it opens', async () => {
  const updater = createUpdater(Promise.resolve(idle))
  await render(tree(updater, true))
  // The check follows the state in a later step, so the calls are polled until both are there.
  await expect.poll(() => updater.run.mock.calls).toEqual([['state'], ['check']])
})

// The rows hold functions, so the rejected promise is made only inside its own test, where the
// provider is about to take it.
test.each([
  ['a development build', () => Promise.resolve<DesktopUpdateState>({ ...idle, reason: 'dev' })],
  ['no updater', () => Promise.reject(new Error('updates_unavailable'))],
])('with %s the brain is asked, and only the latest answer counts', async (_, answer) => {
  const answers = [Promise.withResolvers<AppUpdateResult>(), Promise.withResolvers<AppUpdateResult>()]
  let asked = 0
  // Each question takes the next promise: the first gets answers[0], the second answers[1]. Any
  // further one is told at once that the version is current.
  brain.handle('app.checkUpdates', () => answers[asked++]?.promise ?? { status: 'current', currentVersion: '' })
  brain.handle('app.openLink', () => Promise.reject(new Error('no browser')))
  const updater = createUpdater(answer())
  const { rerender } = await render(tree(updater, true))
  await expect.poll(() => asked).toBe(1)
  await rerender(tree(updater, false))
  await rerender(tree(updater, true))
  await expect.poll(() => asked).toBe(2)
  // The second question is answered first. The late answer to the first says there is nothing new,
  // and it must not hide version 1.5.0.
  answers[1]?.resolve({ status: 'available', currentVersion: '1.4.0:abc', version: '1.5.0', url: 'https://example.org/1.5.0' })
  answers[0]?.resolve({ status: 'current', currentVersion: '1.4.0:abc' })
  await expect.element(page.getByRole('status')).toHaveTextContent('Version 1.5.0 is available')
  await page.getByRole('button', { name: 'Download' }).click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  // The updater was asked for its state and nothing else; both checks went to the brain.
  expect(updater.run.mock.calls).toEqual([['state']])
})
