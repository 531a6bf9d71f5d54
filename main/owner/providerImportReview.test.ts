/*
 * Tests the review of an offer against a fake brain that records its calls, with plain strings
 * standing for the clients. The tests offer an intent, let a client present it and then check what
 * navigate showed and, where it matters, which decisions went to the brain as
 * 'providerImport.resolve'.
 */
import { expect, test, vi } from 'vitest'

import type { ProviderImportIntent, ProviderImportPreview } from '#contract/providers/import.ts'

import type { BrainHost } from '../host/brainHost.types.ts'
import { ProviderImportReview } from './providerImportReview.ts'

const offer = { name: 'App', baseUrl: 'https://a.example', api: 'openai-completions', model: 'm', scope: 'default' } as const
const intent: ProviderImportIntent = { status: 'review', request: { ...offer, models: ['m'] } }
/**
 * Each call makes a new id, by which a test can tell two stagings apart.
 */
const preview = (): Extract<ProviderImportPreview, { status: 'review' }> =>
  ({ status: 'review', ...offer, id: crypto.randomUUID(), hasKey: false, bots: [], initiallySelected: [] })

function setUp() {
  // Staging gives a new preview unless a test sets another answer; other methods succeed.
  const call = vi.fn(async (method: string): Promise<unknown> => (method === 'providerImport.stage' ? preview() : { ok: true }))
  const navigate = vi.fn<BrainHost['navigate']>()
  const open = vi.fn()
  const brain = { requirePeer: () => ({ call }) as never, navigate }
  const review = new ProviderImportReview({ open, logger: { warn() {} } })
  const decisions = () => call.mock.calls.filter(([method]) => method === 'providerImport.resolve').map(([, decision]: unknown[]) => decision)
  return { review, brain, call, navigate, open, decisions }
}

test('an offer is shown in the window that brought it, and decided on there, once', async () => {
  const { review, brain, call, navigate, open, decisions } = setUp()
  const staged = preview()
  call.mockResolvedValueOnce(staged)
  review.offer(intent, 'a')
  expect(open).toHaveBeenCalledOnce()
  await review.present('b', brain)
  expect(navigate).not.toHaveBeenCalled()
  await review.present('a', brain)
  expect(navigate).toHaveBeenCalledExactlyOnceWith({ view: 'provider-import', preview: staged })

  const decision = { id: staged.id, botIds: [crypto.randomUUID()] }
  // The refused attempt leaves the review open, so the right window can still decide on the next
  // line.
  await expect(review.resolve('b', decision)).rejects.toThrow('provider_import_expired')
  expect(await review.resolve('a', decision)).toEqual({ ok: true })
  await expect(review.resolve('a', decision)).rejects.toThrow('provider_import_expired')
  // Declining what is no longer shown succeeds without a call, which is why the brain has still
  // seen one decision.
  expect(await review.resolve('a', { ...decision, botIds: null })).toEqual({ ok: true })
  expect(decisions()).toEqual([decision])
})

test('an offer whose window has gone, or that another replaced, is dropped in the brain, also while it is staged', async () => {
  const { review, brain, call, navigate, decisions } = setUp()
  const [first, second] = [preview(), preview()]
  call.mockResolvedValueOnce(first)
  review.offer(intent, 'a')
  await review.present('a', brain)
  const staging = Promise.withResolvers<unknown>()
  // Staging now hangs until the test settles it, which puts dismiss in the middle of present.
  call.mockImplementation((method) => (method === 'providerImport.stage' ? staging.promise : Promise.resolve({ ok: true })))
  review.offer(intent, 'a')
  // The new offer cancels the shown one without waiting for the brain, so the test polls for it.
  await vi.waitFor(() => expect(decisions()).toEqual([{ id: first.id, botIds: null }]))
  const presented = review.present('a', brain)
  review.dismiss('a')
  staging.resolve(second)
  await presented
  // One cancellation for each preview, although the second was never shown.
  expect(decisions()).toHaveLength(2)
  expect(navigate).toHaveBeenCalledOnce()
})

test('what the brain can’t take is shown as refused', async () => {
  const { review, brain, call, navigate } = setUp()
  // Fails the staging call itself, which present turns into a refused preview instead of
  // rejecting.
  call.mockRejectedValue(new Error('no such method'))
  review.offer(intent, 'a')
  await review.present('a', brain)
  expect(navigate).toHaveBeenCalledWith({ view: 'provider-import', preview: { status: 'refused' } })
})
