/*
 * Tests the provider offer dialog in a browser, first alone with a stubbed `window.veskbot`, then
 * inside the whole app. The first tests watch which decision is sent, how often, and what is left
 * after a failure. The last follows an offer from the navigation event to the finished onboarding.
 */
import '../kit/base.css'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import type { ProviderImportPreview } from '#contract/providers/import.ts'

import { showApp, vesk } from '../app/testApp.tsx'
import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { Dialog } from './provider-import.dialog.tsx'

// Buttons are found by their English labels, so the language has to be set before anything
// renders.
beforeEach(() => localStorage.setItem('veskbot.appearance', '{"language":"en","theme":"light"}'))
afterEach(() => {
  localStorage.clear()
  vi.unstubAllGlobals()
})

const bot = (name: string) => ({ id: crypto.randomUUID(), name, avatarShape: 'blob', avatarColor: 'teal', avatarEyes: 'marks' })
const button = (name: string) => page.getByRole('button', { name, exact: true })

type Bots = Extract<ProviderImportPreview, { status: 'review' }>['bots']

/**
 * Taking the first Bot as its own parameter means an offer has at least one Bot, and that one is
 * preselected.
 */
const offerFor = (first: Bots[number], ...others: Bots) => ({
  status: 'review', id: crypto.randomUUID(), name: 'Shelf', baseUrl: 'https://a.example/v1', api: 'openai-completions', model: 'm',
  scope: 'default', hasKey: false, bots: [first, ...others], initiallySelected: [first.id],
} satisfies ProviderImportPreview)

/**
 * Each call makes fresh mocks, Bots and an offer. `close` is only a mock, so the dialog stays
 * mounted until `leave` is called.
 */
async function show() {
  const resolveProviderImport = vi.fn(async () => ({ ok: true }))
  vi.stubGlobal('veskbot', { resolveProviderImport })
  const [ann, ben] = [bot('Ann'), bot('Ben')]
  const offer = offerFor(ann, ben)
  const close = vi.fn()
  const shown = await render(<GallerySettings><Dialog state={offer} close={close} /></GallerySettings>)
  return { resolveProviderImport, offer, ann, ben, close, leave: () => shown.unmount() }
}

test('an offer is taken for the chosen Bots, once, and then not declined', async () => {
  const { resolveProviderImport, offer, ben, close, leave } = await show()
  // Ann is preselected, so this click takes her out and leaves nobody chosen, which must disable
  // the button.
  await button('Ann').click()
  await expect.element(button('Use this model')).toBeDisabled()
  await button('Ben').click()
  await button('Use this model').click()
  await vi.waitFor(() => expect(close).toHaveBeenCalledOnce())
  await leave()
  // A decline would be sent from a timer that starts on unmount. This later timer lets it run
  // first; without the wait the count below would pass too early.
  await new Promise((resolve) => setTimeout(resolve))
  expect(resolveProviderImport).toHaveBeenCalledExactlyOnceWith({ id: offer.id, botIds: [ben.id] })
})

test('whoever leaves without a decision declines, and a failure can only be closed', async () => {
  const left = await show()
  await left.leave()
  await vi.waitFor(() => expect(left.resolveProviderImport).toHaveBeenCalledExactlyOnceWith({ id: left.offer.id, botIds: null }))

  const failing = await show()
  // The rejection is put in place before the click, so the first and only attempt fails.
  failing.resolveProviderImport.mockRejectedValue(new Error('provider_import_expired'))
  await button('Use this model').click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  await expect.element(button('Use this model')).not.toBeInTheDocument()
  await button('OK').click()
  expect(failing.close).toHaveBeenCalled()
})

test('whoever takes an offer is not asked for a model any more', async () => {
  const { brain, settings } = await showApp({ onboardingCompleted: false })
  // Spreads the existing object so that the app keeps its other entries and only the decision is
  // replaced.
  vi.stubGlobal('veskbot', { ...window.veskbot, resolveProviderImport: async () => ({ ok: true }) })
  await expect.element(page.getByRole('heading', { name: 'Welcome to Vesk Bot' })).toBeVisible()
  const { id, name, avatarShape, avatarColor, avatarEyes } = vesk
  brain.emit('ui.navigate', { view: 'provider-import', preview: offerFor({ id, name, avatarShape, avatarColor, avatarEyes }) })
  await button('Use this model').click()
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toBeVisible()
  // The dialog itself marks the onboarding as completed after the offer was taken, which is why
  // the composer appears instead of the welcome.
  expect(settings().onboardingCompleted).toBe(true)
})
