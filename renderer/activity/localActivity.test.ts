/*
 * Drives a `LocalActivity` through a connected pair of peers: events emitted on the brain's side
 * must show up in the snapshot on the page's side. Fake timers make both the batching of output
 * and the start times exact. Each test begins with a fresh activity that is already started.
 */
import { expect, test, vi } from 'vitest'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { connectedPeers } from '../common/testPeers.ts'
import { LocalActivity } from './localActivity.ts'

const [botId, runId, messageId] = [crypto.randomUUID(), crypto.randomUUID(), crypto.randomUUID()]
const route = { botId, runId, messageId }
const step = { ...route, toolCallId: 'call', tool: 'shell', summary: 'shell: ls' }

function follow() {
  const [page, brain] = connectedPeers(Methods, Events)
  const activity = new LocalActivity(page, botId)
  activity.start()
  return { brain, activity, state: activity.getSnapshot }
}

test('output is shown in batches, and at the end of its step at once', () => {
  vi.useFakeTimers()
  const { brain, activity, state } = follow()
  const changed = vi.fn()
  activity.subscribe(changed)
  brain.emit('chat.tool', { ...step, phase: 'start', waitingFor: 'Rosa' })
  for (const output of ['a', 'b', 'c']) brain.emit('chat.tool', { ...step, phase: 'output', output })
  // The output has been stored but not published, so the snapshot still shows the state at the
  // start, `waitingFor` included.
  expect(state().tools).toMatchObject([{ status: 'running', waitingFor: 'Rosa', output: '' }])
  vi.advanceTimersByTime(100)
  expect(state().tools).toMatchObject([{ waitingFor: undefined, output: 'abc' }])
  brain.emit('chat.tool', { ...step, phase: 'output', output: 'd' })
  // The end publishes at once, with the `d` that was still waiting, and clears the pending timer.
  brain.emit('chat.tool', { ...step, phase: 'end', exitCode: 2 })
  vi.advanceTimersByTime(1000)
  expect(state().tools).toMatchObject([{ status: 'error', exitCode: 2, output: 'abcd' }])
  // Once for the start, once for the batch `abc`, once for the end; the cleared timer adds no
  // fourth.
  expect(changed).toHaveBeenCalledTimes(3)
  vi.useRealTimers()
})

test('what a reply does is timed from its beginning, and over with its run', () => {
  vi.useFakeTimers({ now: 1000 })
  const { brain, state } = follow()
  const run = (tool: string) => brain.emit('chat.activity', { ...route, phase: 'executing_tool', tool })
  run('read_file')
  vi.setSystemTime(2000)
  // The same tool in the same run and phase goes on, so its start stays 1000; another tool starts
  // anew at 2000.
  run('read_file')
  expect(state().runActivity?.startedAt).toBe(1000)
  run('web_fetch')
  expect(state().runActivity?.startedAt).toBe(2000)
  // A `clear` from a different run must not remove what this run is doing, even for the same
  // message.
  brain.emit('chat.activity', { ...route, runId: crypto.randomUUID(), phase: 'clear' })
  expect(state().runActivity).toBeDefined()
  brain.emit('chat.done', { ...route, stopReason: 'stop' })
  expect(state().runActivity).toBeUndefined()
  vi.useRealTimers()
})
