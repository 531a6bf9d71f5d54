/*
 * Checks how SettingsProvider behaves when reads, changes and events overlap, and that visible
 * texts follow the language and the proxy. Each test connects a page peer to a brain peer whose
 * handlers it controls, often with promises that it resolves by hand to fix the order of answers.
 * Probe copies the context value into current, which the tests then poll, since React renders
 * later than the events arrive.
 */
import { type ReactNode, useEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import type { Settings } from '#contract/settings/settings.ts'

import { connectedPeers } from '../common/testPeers.ts'
import { DateField } from '../kit/dates/DateField.tsx'
import { AppDialog } from '../kit/dialog/AppDialog.tsx'
import { useT } from '../kit/texts.ts'
import { type BrainPeer, RpcContext } from './rpc.ts'
import { type SettingsContextValue, useSettings } from './settings.ts'
import { SettingsProvider } from './SettingsProvider.tsx'

/**
 * The language is 'system' and the provider gets zh-CN, so these settings resolve to 'zh'.
 */
const stored: Settings = {
  language: 'system',
  theme: 'dark',
  onboardingCompleted: true,
  openAtLogin: true,
  showTrayIcon: true,
  closeToTrayHintShown: false,
}

let current: SettingsContextValue | undefined
function Probe() {
  const settings = useSettings()
  // Runs after each render of Probe, having no dependency list, so current follows each new
  // context value.
  useEffect(() => {
    current = settings
  })
  return null
}

const root = createRoot(document.body.appendChild(document.createElement('div')))
const show = (peer: BrainPeer, children: ReactNode = <Probe />): void =>
  root.render(
    <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
      <SettingsProvider systemLocale="zh-CN">{children}</SettingsProvider>
    </RpcContext>,
  )

// The saved appearance would otherwise carry over and change the first values of the next test.
beforeEach(() => localStorage.clear())
afterEach(() => {
  // The root is shared, so rendering null unmounts the provider and ends its timers and
  // subscriptions between tests.
  root.render(null)
  current = undefined
})

test('a read that began before a change does not bring the old values back', async () => {
  const [peer, brain] = connectedPeers(Methods, Events)
  // Keeps the first read open until the change has been saved.
  const slowRead = Promise.withResolvers<Settings>()
  const asked = new Promise<void>((resolve) => {
    brain.handle('settings.get', () => {
      resolve()
      return slowRead.promise
    })
  })
  brain.handle('settings.set', ({ language = 'system', theme = 'system' }) => ({ ...stored, language, theme }))
  show(peer)
  await asked
  // The stored theme is dark, so 'system' shows that no settings have arrived and the fallback is
  // in use.
  expect(current).toMatchObject({ language: 'zh', theme: 'system' })

  const saved = current?.update({ language: 'en', theme: 'light' })
  await expect.poll(() => current).toMatchObject({ language: 'en', theme: 'light' })
  await saved
  // The read began when the write counter was 0 and ends when it is 1, so its dark theme has to be
  // dropped.
  slowRead.resolve(stored)
  await slowRead.promise
  await expect.poll(() => current?.settings).toMatchObject({ language: 'en', theme: 'light' })
  expect(localStorage.getItem('veskbot.appearance')).toBe('{"language":"en","theme":"light"}')

  // An event is not a read and is applied whatever the counter says.
  brain.emit('settings.changed', stored)
  await expect.poll(() => current).toMatchObject({ language: 'zh', theme: 'dark' })
})

test('the latest choice stays while an earlier one is answered', async () => {
  const [peer, brain] = connectedPeers(Methods, Events)
  brain.handle('settings.get', () => stored)
  const answers = [Promise.withResolvers<Settings>(), Promise.withResolvers<Settings>()]
  let asked = 0
  // The first call waits for the first promise and the second call for the second, so the test
  // decides when each is answered.
  brain.handle('settings.set', () => answers[asked++]?.promise ?? stored)
  show(peer)
  await expect.poll(() => current?.theme).toBe('dark')

  const first = current?.update({ language: 'zh' })
  const second = current?.update({ language: 'en' })
  // One of two choices is answered. The counter falls from 2 to 1, so the settings take 'zh' while
  // the appearance stays at 'en'.
  answers[0]?.resolve({ ...stored, language: 'zh' })
  await first
  brain.emit('settings.changed', { ...stored, language: 'zh' })
  await expect.poll(() => current?.settings?.language).toBe('zh')
  expect(current?.language).toBe('en')
  answers[1]?.resolve({ ...stored, language: 'en' })
  await second
  await expect.poll(() => current?.settings?.language).toBe('en')
  // With the last answer no choice waits any longer, and only then is the appearance written to
  // storage.
  expect([current?.language, localStorage.getItem('veskbot.appearance')]).toEqual(['en', '{"language":"en","theme":"dark"}'])
})

test('a change that fails is undone, and told to whoever made it', async () => {
  const [peer, brain] = connectedPeers(Methods, Events)
  brain.handle('settings.get', () => stored)
  brain.handle('settings.set', () => Promise.reject(new Error('full disk')))
  show(peer)
  await expect.poll(() => current?.theme).toBe('dark')
  // The caller gets the peer's general message instead of the handler's 'full disk'.
  await expect(current?.update({ theme: 'light' })).rejects.toThrow('Internal error')
  // The light theme was shown ahead of the answer; the read that follows the failure brings dark
  // back.
  await expect.poll(() => current?.theme).toBe('dark')
})

test('open dialogs and calendars change their language where they stand', async () => {
  const [peer, brain] = connectedPeers(Methods, Events)
  brain.handle('settings.get', () => ({ ...stored, language: 'en' }))
  function Dialog() {
    const t = useT()
    return (
      <AppDialog title={t('settings.title')} close={() => {}}>
        <DateField label={t('settings.data')} value="2026-05-01" onValueChange={() => {}} />
      </AppDialog>
    )
  }
  show(peer, <Dialog />)
  await page.getByRole('button', { name: /^Data/ }).click()
  await expect.element(page.getByRole('button', { name: 'Friday, May 1, 2026' })).toBeVisible()
  // Nothing is mounted again here: the open calendar and the dialog's title must change through
  // the context alone.
  brain.emit('settings.changed', { ...stored, language: 'zh' })
  await expect.element(page.getByRole('button', { name: '2026年5月1日星期五' })).toBeVisible()
  await expect.element(page.getByRole('dialog', { name: '设置' })).toBeVisible()
})

test('a text about the proxy names the one in use', async () => {
  const [peer, brain] = connectedPeers(Methods, Events)
  brain.handle('network.getConfig', () => ({ enabled: true, address: 'http://proxy.example:8080', hasCredentials: false }))
  show(peer)
  await expect.poll(() => current?.t('errors.proxy_unavailable')).toContain('http://proxy.example:8080')
  // An address given by the caller wins over that of the proxy in use.
  expect(current?.t('errors.proxy_unavailable', { address: 'this one' })).toContain('this one')
  brain.emit('network.changed', { enabled: false, address: null, hasCredentials: false })
  // No settings are provided in this test, so the text for a missing address is Chinese because of
  // the zh-CN locale.
  await expect.poll(() => current?.t('errors.proxy_unavailable')).toContain('未知地址')
})
