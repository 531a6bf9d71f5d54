/*
 * Drives the whole application in a real browser page, with a brain whose events, answers and
 * absences the tests control through showApp. The tests follow what a person would notice: where
 * the focus is, which dialog stands open, what the composer holds. Most steps wait with
 * expect.element or poll, because a change passes through the peer and a render before it shows.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import { faults } from '../gallery/faults.ts'
import { showApp, vesk } from './testApp.tsx'

// Stubbed globals and localStorage outlive a test, and the next one would start with them.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

const dialog = (name: string) => page.getByRole('dialog', { name })

test('by keyboard alone, the language changes in the open settings and behind them', async () => {
  const { settings } = await showApp()
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toHaveFocus()
  await userEvent.keyboard('{Control>},{/Control}')
  await expect.element(dialog('General')).toBeVisible()
  await expect.element(page.getByRole('radio', { name: 'English' })).toBeVisible()
  const english = page.getByRole('radio', { name: 'English' }).element()
  // Tabs until the radio has the focus, but at most 20 times, so an unreachable radio fails the
  // test instead of hanging it.
  for (let presses = 0; presses < 20 && document.activeElement !== english; presses += 1) await userEvent.keyboard('{Tab}')
  await userEvent.keyboard('{ArrowLeft}')
  await expect.element(dialog('通用')).toBeVisible()
  // The setting keeps the short 'zh', while the document carries the full tag 'zh-CN'.
  expect([settings().language, document.documentElement.lang]).toEqual(['zh', 'zh-CN'])
  // The radios are drawn anew in the other language, and the focus must survive that.
  await expect.element(page.getByRole('radio', { name: '中文' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('textbox', { name: '给 Vesk 发消息' })).toHaveFocus()
})

test('a menu of the system leads to what it names once the first questions are answered, an offered provider before', async () => {
  const { brain, change } = await showApp({ onboardingCompleted: false })
  await expect.element(page.getByRole('heading', { name: 'Welcome to Vesk Bot' })).toBeVisible()
  // Sent while onboarding is still unfinished: this dialog has to appear at once, whereas the
  // settings asked for below wait until onboardingCompleted turns true.
  brain.emit('ui.navigate', { view: 'provider-import', preview: { status: 'refused' } })
  const refusal = page.getByRole('dialog')
  await refusal.getByRole('button', { name: 'Got it' }).click()
  await expect.element(refusal).not.toBeInTheDocument()
  brain.emit('ui.navigate', { view: 'settings' })
  change({ onboardingCompleted: true })
  await expect.element(dialog('General')).toBeVisible()

  brain.emit('ui.navigate', { view: 'about' })
  await expect.element(dialog('About Vesk Bot')).toBeVisible()
  // About takes the place of General. Two dialogs here would mean that one was laid over the
  // other.
  expect(page.getByRole('dialog').elements()).toHaveLength(1)

  // With null for its metadata the conversation counts as not found, and the notice has to say so.
  brain.handle('topics.metadata', () => null)
  brain.emit('ui.navigate', { botId: vesk.id, tab: 'topics', conversationId: vesk.id })
  await expect.element(page.getByText('The conversation to open could not be found.')).toBeVisible()
})

test('a restart of the brain takes neither the letters that are typed meanwhile nor the keyboard, in the settings and after them', async () => {
  const sent: string[] = []
  const { leave } = await showApp({}, (brain) => {
    brain.handle('chat.send', ({ text }) => {
      sent.push(text)
      return { userMessageId: crypto.randomUUID(), assistantMessageId: crypto.randomUUID(), runId: crypto.randomUUID() }
    })
  })
  const message = page.getByRole('textbox', { name: 'Message Vesk' })
  const isAway = page.getByText('Restarting')
  // Letters given as meanwhile are typed only after the notice shows, so they surely fall into the
  // time without a brain.
  const restart = async (meanwhile = ''): Promise<void> => {
    const comeBack = leave()
    await expect.element(isAway).toBeInTheDocument()
    if (meanwhile) await userEvent.keyboard(meanwhile)
    comeBack()
    await expect.element(isAway).not.toBeInTheDocument()
  }
  await expect.element(message).toHaveFocus()
  await userEvent.keyboard('Half a ')
  await restart('thought')
  await expect.element(message).toHaveValue('Half a thought')
  // Enter is pressed while nothing can be sent. Once the brain is back the text must have gone out
  // exactly once, and the field must be empty.
  await restart('{Enter}')
  await expect.poll(() => sent).toEqual(['Half a thought'])
  await expect.element(message).toHaveValue('')

  await userEvent.keyboard('{Control>},{/Control}')
  await expect.element(dialog('General')).toBeVisible()
  // Moves the focus within the settings first. Escape after the restart closes them only if the
  // keyboard still reaches the dialog.
  await userEvent.keyboard('{Tab}')
  await restart()
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog('General')).not.toBeInTheDocument()
  await restart()
  // Nothing was clicked since the dialog closed, so the full stop lands in the composer only if
  // the focus came back by itself and outlasted another restart.
  await userEvent.keyboard('.')
  await expect.element(message).toHaveValue('.')
})

test.for(['light', 'dark'] as const)('every page of the application can be used by everybody, %s', async (theme) => {
  const { change } = await showApp({ theme, onboardingCompleted: false })
  await expect.element(page.getByRole('heading', { name: 'Welcome to Vesk Bot' })).toBeVisible()
  // Looked for again after each step, since only what is on the page at that moment can be
  // examined.
  expect(await faults()).toEqual([])
  change({ onboardingCompleted: true })
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toBeVisible()
  expect(await faults()).toEqual([])

  const menu = page.getByRole('button', { name: 'App menu' })
  await menu.click()
  expect(await faults()).toEqual([])
  // The card opens upwards: its lower edge lies 5 pixels above the upper edge of the button.
  expect(menu.element().getBoundingClientRect().top - dialog('App menu').element().getBoundingClientRect().bottom).toBeCloseTo(5)
  await page.getByRole('button', { name: 'Settings' }).click()
  await expect.element(dialog('General')).toBeVisible()
  expect(await faults()).toEqual([])
  await userEvent.keyboard('{Escape}')
  await expect.element(menu).toHaveFocus()
})
