/*
 * Checks that LiveWork merges a late list with the events that came while it was on its way, and
 * how the result reads for conversations and topics. The list is held back by a promise until two
 * events have been sent.
 */
import { expect, test } from 'vitest'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { connectedPeers } from '../common/testPeers.ts'
import { LiveWork, type Work } from './liveWork.ts'
import { conversationWork, topicWork } from './workState.ts'

const [botId, groupId, topic, other, room] = Array.from({ length: 5 }, () => crypto.randomUUID())
const run = (id: string, status: 'running' | 'queued', conversationId = topic, inGroup?: string) =>
  ({ id, botId: botId!, conversationId: conversationId!, groupId: inGroup ?? null, messageId: null, status })

test('a list that comes late takes nothing back that events told meanwhile', async () => {
  const [page, brain] = connectedPeers(Methods, Events)
  const [ended, waits, later, grouped] = Array.from({ length: 4 }, () => crypto.randomUUID())
  const answer = Promise.withResolvers<void>()
  brain.handle('approvals.pending', () => [])
  brain.handle('chat.runs', async ({ unfinished }) => {
    expect(unfinished).toBe(true)
    await answer.promise
    return [run(ended!, 'running'), run(waits!, 'queued', other), run(grouped!, 'running', room, groupId)]
  })
  let work: Work = { runs: new Map(), requests: new Map() }
  const live = new LiveWork(page, (next) => (work = next))
  const reading = live.read(new AbortController().signal)
  // Names no run, so it ends whatever the Bot runs in this topic, and the listed run there must
  // not appear.
  brain.emit('chat.status', { botId, conversationId: topic, runId: null, state: 'idle' })
  // Names a run, so only that id counts as told; the queued run listed for the same conversation
  // stays.
  brain.emit('chat.status', { botId, conversationId: other, runId: later!, state: 'running' })
  answer.resolve()
  await reading

  expect(new Set(work.runs.keys())).toEqual(new Set([waits, later, grouped]))
  const all = { ...work, summaries: new Map() }
  // The other topic has a queued and a running run, and shows as running.
  expect([conversationWork(all, `dm:${botId}`), topicWork(work, topic!), topicWork(work, other!)]).toEqual(['running', undefined, 'running'])
  expect(conversationWork(all, `group:${groupId}`)).toBe('running')
  const request = { botId: botId!, runId: grouped!, conversationId: room! }
  const asked = { ...all, requests: new Map([['request', request]]) }
  // The request belongs to the group's room, so the group waits while the direct chat with the
  // same Bot still runs.
  expect([conversationWork(asked, `group:${groupId}`), conversationWork(asked, `dm:${botId}`)]).toEqual(['waiting', 'running'])
  live.end()
})
