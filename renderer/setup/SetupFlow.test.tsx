/*
 * Runs the setup inside the whole app in a browser, with handlers standing in for the brain's
 * replies. The tests act as a person would, through roles, labels and the keyboard, and then check
 * focus, visible state or the recorded calls. They cover an endpoint whose key is refused, a proxy
 * entered before a service, and creating Bots up to the first question.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import { catalogIn } from '#builtin/catalog.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { showApp, vesk } from '../app/testApp.tsx'
import type { BrainPeer } from '../base/rpc.ts'

afterEach(() => {
  vi.unstubAllGlobals()
  // The step to resume at is kept here; one left behind would let the next test begin in the
  // middle of the setup.
  localStorage.clear()
})

test('by keyboard alone, a refused key is named as such, and whoever comes back from the models finds what they entered', async () => {
  await showApp({ onboardingCompleted: false }, (brain) =>
    brain.handle('customProviders.fetchModels', ({ apiKey }) => {
      // Only this key is refused; another one gets the two models, so the same form can fail first
      // and then succeed.
      if (apiKey === 'wrong') throw new RpcError(RpcErrorCodes.internal, 'auth_failed')
      return { models: [{ id: 'small' }, { id: 'large' }] }
    }),
  )
  await page.getByRole('button', { name: 'Get started' }).click()
  await page.getByRole('button', { name: 'Another service' }).click()
  // Nothing was clicked in the form: SetupStep moves the focus to the first field on its own.
  await expect.element(page.getByLabelText('Address')).toHaveFocus()
  await userEvent.keyboard('https://models.example/v1{Tab}wrong{Enter}')
  const key = page.getByLabelText('API key')
  // Checks that the error is tied to the key field, not to the address, which is the default place
  // for errors.
  await expect.element(key).toHaveAccessibleDescription('The key was not accepted. Check it and try again.')
  await key.fill('right')
  await userEvent.keyboard('{Enter}')
  // The preselected radio button takes the focus, so the arrow key below can move the choice
  // straight away.
  await expect.element(page.getByRole('radio', { name: 'small' })).toHaveFocus()
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(page.getByRole('radio', { name: 'large' })).toBeChecked()

  await page.getByRole('button', { name: 'Back' }).click()
  await expect.element(page.getByLabelText('Address')).toHaveFocus()
  // The form was hidden, not unmounted, while the models were shown; otherwise the address would
  // be empty again.
  await expect.element(page.getByLabelText('Address')).toHaveValue('https://models.example/v1')
})

test('behind a proxy, its address is entered before the first service is', async () => {
  const saved: unknown[] = []
  await showApp({ onboardingCompleted: false }, (brain) => {
    brain.handle('network.getConfig', () => ({ enabled: false, address: null, hasCredentials: false }))
    // A call may leave out the address; it is recorded as null.
    brain.handle('network.setConfig', ({ enabled, address = null }) => {
      saved.push([enabled, address])
      const config = { enabled, address, hasCredentials: false }
      brain.emit('network.changed', config)
      return config
    })
  })
  await page.getByRole('button', { name: 'Get started' }).click()
  await page.getByRole('button', { name: 'Use a proxy' }).click()
  const dialog = page.getByRole('dialog', { name: 'Network proxy' })
  await dialog.getByLabelText('Proxy address').fill('http://proxy.example.com:8080')
  await dialog.getByRole('switch', { name: 'Use a proxy' }).click()
  // Saving is asynchronous, so the check polls, and it looks at the last call only, whatever was
  // saved before it.
  await expect.poll(() => saved.at(-1)).toEqual([true, 'http://proxy.example.com:8080'])
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()
  // Closing the dialog has to return the focus to the button that opened it, or a keyboard user
  // would lose their place.
  await expect.element(page.getByRole('button', { name: 'Use a proxy' })).toHaveFocus()
})

test('whoever says what they do gets Bots for it, and one press brings the first question to one of them; closed on the way, it goes on there', async () => {
  const reviewer = { ...vesk, id: crypto.randomUUID(), name: 'Reviewer', isMain: false, quickPrompts: ['I will paste some code.'] }
  const asked: unknown[] = []
  const play = (brain: BrainPeer): void => {
    brain.handle('builtin.catalog', () => catalogIn('en'))
    // The new Bot is listed only after creation was asked for.
    brain.handle('bots.list', () => (asked.length > 0 ? [vesk, reviewer] : [vesk]))
    brain.handle('builtin.create', ({ roles }) => {
      // Recorded before the failure below, so the refused attempt is counted too.
      asked.push(roles)
      // The first attempt fails and the second succeeds, which makes the test press Continue
      // twice.
      if (asked.length === 1) throw new RpcError(RpcErrorCodes.busy, 'busy')
      brain.emit('bots.changed', { botId: reviewer.id, reason: 'created' })
      return { botIds: [reviewer.id], groupIds: [], reusedBotIds: [] }
    })
    brain.handle('chat.send', ({ botId, text }) => {
      asked.push([botId, text])
      return { userMessageId: crypto.randomUUID(), assistantMessageId: crypto.randomUUID(), runId: crypto.randomUUID() }
    })
  }
  // The stored step is the model's, yet a default model is already set, so the setup goes on with
  // the choice of Bots.
  localStorage.setItem('veskbot.welcome.resume', 'model')
  const { settings } = await showApp({ onboardingCompleted: false, defaultModel: { provider: 'mine', id: 'model', thinkingLevel: 'off' } }, play)
  const next = page.getByRole('button', { name: 'Continue' })
  await expect.element(next).toBeDisabled()
  await page.getByRole('radio', { name: 'Building software' }).click()
  await page.getByRole('checkbox', { name: /^Debugger/ }).click()
  await next.click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  await next.click()
  await page.getByRole('button', { name: /I will paste some code/ }).click()
  await expect.element(page.getByRole('textbox', { name: 'Message Reviewer' })).toBeVisible()
  const roles = ['software-developer', 'code-reviewer']
  // Both attempts carry the same roles, so the selection survived the failure, and the question
  // was sent exactly once.
  expect(asked).toEqual([roles, roles, [reviewer.id, 'I will paste some code.']])
  // Finishing marks the setup as completed and forgets the stored step.
  expect([settings().onboardingCompleted, localStorage.getItem('veskbot.welcome.resume')]).toEqual([true, null])
})
