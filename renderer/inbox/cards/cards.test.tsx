/*
 * Renders the missed-run and failure cards in a browser page and checks which buttons they offer
 * and what they send. `show` mounts a card on one end of a linked pair of peers and returns the
 * other end, where a test registers the handlers that play the brain. A handler has to be there
 * before the click that calls it, not before the card is mounted.
 */
import '../../kit/base.css'

import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import type { RoutineRunView } from '#contract/routines/run.ts'

import { NavigationProvider } from '../../base/NavigationProvider.tsx'
import { RpcContext } from '../../base/rpc.ts'
import { connectedPeers } from '../../common/testPeers.ts'
import { GallerySettings } from '../../gallery/GallerySettings.tsx'
import { FailureCard } from './FailureCard.tsx'
import { MissedRunCard } from './MissedRunCard.tsx'

const id = crypto.randomUUID()
const ago = (hours: number): string => new Date(Date.now() - hours * 3_600_000).toISOString()

async function show(card: React.ReactNode) {
  // The tests look for English texts, so the language is stored before anything is rendered.
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en', theme: 'light' }))
  const [peer, brain] = connectedPeers(Methods, Events)
  await render(
    <GallerySettings><RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}><NavigationProvider>{card}</NavigationProvider></RpcContext></GallerySettings>,
  )
  return brain
}

/**
 * In document order, which makes the order of the buttons part of what the tests compare.
 */
const buttons = (): string[] => page.getByRole('button').elements().map((button) => button.textContent ?? '')

/**
 * A run missed two hours ago, unless `changes` says otherwise: it is spread last and so wins over
 * the defaults.
 */
const missed = (changes: Partial<RoutineRunView>): RoutineRunView => ({
  id, routineId: id, botId: id, triggerId: null, reason: 'cron', scheduledFor: ago(2), queuedAt: null, queueExpiresAt: null, maxDurationMin: 30, startedAt: null,
  finishedAt: null, status: 'missed', runId: null, conversationId: null, triggerMessageId: null, errorCode: null, summary: null, allowedOps: [], activeMs: 0,
  waitingMs: 0, activeSince: null, waitingSince: null, waitExpiresAt: null, createdAt: ago(2), ...changes,
})

// A run planned 2 hours ago can be caught up or left out, one of 25 hours ago only left out. Of
// the two with status skipped_missed, only the one with the code missed_too_old still asks for an
// answer.
test.each([
  [{}, ['Catch up now', 'Leave it out']],
  [{ scheduledFor: ago(25) }, ['Leave it out']],
  [{ status: 'skipped_missed' as const, errorCode: 'missed_too_old' }, ['Leave it out']],
  [{ status: 'skipped_missed' as const }, []],
])('a missed run with %j leaves the person %j', async (changes, choices) => {
  await show(<MissedRunCard run={missed(changes)} settled={() => {}} />)
  expect(buttons().filter((name) => ['Catch up now', 'Leave it out'].includes(name))).toEqual(choices)
})

test('a missed run is settled only by an answer about that run', async () => {
  const settled: string[] = []
  const brain = await show(<MissedRunCard run={missed({})} settled={({ status }) => void settled.push(status)} />)
  // The first answer carries another run's id, the second the right one; `shift` hands out one per
  // call.
  const answers = [missed({ status: 'scheduled', id: crypto.randomUUID() }), missed({ status: 'scheduled' })]
  brain.handle('routines.missed.resolve', (params) => {
    expect(params).toEqual({ runId: id, action: 'catchup' })
    return answers.shift() ?? missed({})
  })
  await page.getByRole('button', { name: 'Catch up now' }).click()
  // Waiting for the alert gives the next check its meaning: before the answer has arrived,
  // `settled` would be empty anyway.
  await expect.element(page.getByRole('alert')).toBeVisible()
  expect(settled).toEqual([])
  await page.getByRole('button', { name: 'Catch up now' }).click()
  await expect.poll(() => settled).toEqual(['scheduled'])
})

test.each([
  ['memory_extraction' as const, 'rate_limited', 'the model’s provider is busy', 'Open the activity log'],
  ['memory_organization' as const, 'no_model', 'Check the settings of your models.', 'Open model settings'],
  ['memory_organization' as const, 'local_only_no_model', 'there is no local model for it', 'Open model settings'],
  ['routine_run' as const, 'timeout', 'Look at the routine', 'Open routines'],
])('%s that fails with %s says what helps', async (task, reasonCode, told, way) => {
  const brain = await show(<FailureCard health={{ task, subject: 'a', reasonCode, streak: 3, firstFailedAt: ago(3), lastFailedAt: ago(1) }} />)
  // The promise carries what the card sends out of the handler, so that the last line can await
  // it.
  const dismissed = new Promise((resolve) => brain.handle('inbox.dismissBackgroundTask', (failure) => {
    resolve(failure)
    return { ok: true }
  }))
  await expect.element(page.getByText(told)).toBeVisible()
  expect(buttons()).toEqual(['Dismiss', way])
  await page.getByRole('button', { name: 'Dismiss' }).click()
  // A dismissal names the failure by task, subject and reason; the streak and the times are not
  // sent.
  expect(await dismissed).toEqual({ task, subject: 'a', reasonCode })
})
