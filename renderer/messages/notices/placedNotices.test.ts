/*
 * Checks `placeNotices` against three messages at minutes 10, 20 and 30, with notices before, on,
 * between and after them.
 */
import { expect, test } from 'vitest'

import type { ChatNotice } from '#contract/notices/notice.ts'

import { placeNotices } from './placedNotices.ts'

/**
 * ISO times in UTC sort as text in the order of time, which `placeNotices` relies on when it
 * compares them.
 */
const at = (minute: number): string => new Date(Date.UTC(2026, 2, 4, 8, minute)).toISOString()
const messages = [10, 20, 30].map((minute) => ({ id: `m${minute}`, createdAt: at(minute) }))
const notice = (minute: number): ChatNotice => ({
  id: `n${minute}`, conversationId: 'c', botId: 'b', runId: 'r', createdAt: at(minute), kind: 'attachment_delivery_missing',
})
/**
 * At minute 25 it would stand before `m30`, but its `toolCallId` ties it to a step, so it must be
 * missing from the result.
 */
const stopped: ChatNotice = {
  ...notice(25), id: 'step', runId: 'r', kind: 'agent_warning', text: '',
  sandbox: { toolCallId: 'call', kind: 'outside_write', rule: 'outside_write', target: '/etc' },
}

test('notices stand after the messages that were there, and those on a step with the step', () => {
  // The notice at minute 10 has the same time as `m10` and counts as later, so it stands before
  // `m20`.
  const { before, tail } = placeNotices(messages, [notice(5), notice(10), notice(21), stopped, notice(40)], true)
  const ids = [...before].map(([message, notices]) => [message, notices.map(({ id }) => id)])
  expect(ids).toEqual([['m10', ['n5']], ['m20', ['n10']], ['m30', ['n21']]])
  expect(tail.map(({ id }) => id)).toEqual(['n40'])
  expect(placeNotices(messages, [notice(5)], false)).toMatchObject({ before: new Map(), tail: [] })
})
