/*
 * Tests how `toolSteps` merges stored calls, live steps and approval requests into the steps of a
 * message. The builders give a stored call, a live step and a request that belong together by
 * default, and each test overrides only the facts it is about.
 */
import { expect, test } from 'vitest'

import type { Approval } from '#contract/approvals/approval.ts'
import type { ToolCallRecord } from '#contract/tools/toolCall.ts'

import type { LiveToolStep } from '../../activity/localActivity.ts'
import { toolSteps } from './toolSteps.ts'

/**
 * Shared by the stored and the live form. Its id `a` is also the default in `request`, so the
 * three meet in one step unless a test changes it.
 */
const call = { toolCallId: 'a', tool: 'run_command', summary: 'npm test', exitCode: null, durationMs: null }
const record = (facts: Partial<ToolCallRecord> = {}): ToolCallRecord => ({
  ...call, id: 'r', status: 'running', createdAt: '2026-03-04T08:00:00.000Z', finishedAt: null, ...facts,
})
/**
 * The stored form has no output, so `half` in a result shows that the live step was merged in.
 */
const live = (facts: Partial<LiveToolStep> = {}): LiveToolStep => ({ ...call, runId: 'run', messageId: 'm', status: 'running', output: 'half', ...facts })
const request = (facts: Partial<Approval>): Approval => ({
  id: 'x', botId: 'b', runId: 'run', messageId: 'm', toolCallId: 'a', category: 'run_command', risk: 'normal', title: 'Run', facts: [],
  canRemember: false, expiresAt: '2026-03-04T08:00:00.000Z', isolation: { available: true }, status: 'pending', remembered: false,
  createdAt: '2026-03-04T08:00:00.000Z', resolvedAt: null, ...facts,
})

// In the second case the stored `done` beats the live `running`, yet the live output is kept
// because the record has none. Call `b` is only live and comes after the stored one; `c` belongs
// to another message and is left out.
test('what goes on wins over what is stored of a running call, and loses to what is stored of one that ended', () => {
  const [running] = toolSteps('m', [record()], [live({ status: 'pending' })], []).steps
  expect(running).toMatchObject({ number: 1, target: 'npm test', tool: { status: 'pending', output: 'half' } })
  const steps = toolSteps('m', [record({ status: 'done', exitCode: 0 })], [live(), live({ toolCallId: 'b' }), live({ messageId: 'other', toolCallId: 'c' })], []).steps
  expect(steps.map(({ tool }) => [tool.toolCallId, tool.status, tool.output])).toEqual([['a', 'done', 'half'], ['b', 'running', 'half']])
})

// Request 2 comes later but has expired, so it doesn't displace the pending request 1, and it
// isn't listed as unmatched because its call has a step. Request 3 names a call without a step. Of
// two pending requests the later one, 4, goes to the step and 1 is shown by itself.
test('an open request stays with its step, and others are shown by themselves', () => {
  const requests = [request({ id: '1' }), request({ id: '2', status: 'expired' }), request({ id: '3', toolCallId: 'unknown', status: 'allowed' })]
  const { steps, unmatched } = toolSteps('m', [record()], [], requests)
  expect(steps[0]?.approval).toMatchObject({ id: '1' })
  expect(unmatched.map(({ id }) => id)).toEqual(['3'])
  const twice = toolSteps('m', [record()], [], [request({ id: '1' }), request({ id: '4' })])
  expect([twice.steps[0]?.approval, ...twice.unmatched]).toMatchObject([{ id: '4' }, { id: '1' }])
})

// Both calls are stored as `error` and both requests as `denied`; only the code in the explanation
// tells them apart. The added folder changes the approval's status as well, not just the tool's.
test('what the person refused reads as refused, and a step that was made anew as cancelled', () => {
  const refused = request({ status: 'denied', explanation: [{ axis: 'intrinsic', code: 'approval_user_denied', effect: 'deny' }] })
  expect(toolSteps('m', [record({ status: 'error' })], [], [refused]).steps[0]?.tool).toMatchObject({
    status: 'blocked', denialReason: 'approval_user_denied',
  })
  const added = request({ status: 'denied', explanation: [{ axis: 'boundary', code: 'workspace_folder_added', effect: 'info' }] })
  expect(toolSteps('m', [record({ status: 'error' })], [], [added]).steps[0]).toMatchObject({
    tool: { status: 'aborted' }, approval: { status: 'cancelled' },
  })
})
