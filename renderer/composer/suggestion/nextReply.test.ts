/*
 * Checks which suggestion key, if any, nextReply gives for a conversation of two messages: a
 * user's request and one later message that each row varies. A row holds a name, changes to that
 * message, changes to the state and the expected key, where undefined means that nothing is
 * offered. The rows also pin the order of the rules: an aborted message and a pause both win over
 * an open plan.
 */
import { expect, it } from 'vitest'

import type { Message } from '#contract/chat/message.ts'
import type { TodoPlan } from '#contract/execution/todo.ts'
import type { ToolCallRecord } from '#contract/tools/toolCall.ts'

import { type ConversationState, nextReply } from './nextReply.ts'

const id = crypto.randomUUID()
const at = '2026-03-04T08:00:00.000Z'
/**
 * The defaults are a finished assistant answer; the overrides are spread last, so they win.
 */
const said = (message: Partial<Message>): Message => ({
  id, conversationId: id, role: 'assistant', content: 'Done.', status: 'done', runId: id, errorCode: null, usage: null, createdAt: at, updatedAt: at, ...message,
})
const asked = said({ role: 'user', content: 'Go' })
/**
 * Without the third argument approval is undefined, which wasRefused takes as not refused.
 */
const step = (status: ToolCallRecord['status'], tool = 'run_command', approval?: ToolCallRecord['approval']): Partial<Message> => ({
  tools: [{ id, toolCallId: 'call', tool, summary: '', status, exitCode: null, durationMs: 1, createdAt: at, finishedAt: at, approval }],
})
const plan: TodoPlan = { botId: id, conversationId: id, goal: '', version: 1, updatedAt: at, items: [{ id: 'write', title: 'Write', status: 'pending' }] }

it.each<[string, Partial<Message>, Partial<ConversationState>, string | undefined]>([
  ['a plain answer', {}, {}, 'nextReply.nextSteps'],
  ['a question', { content: '继续吗？ ' }, {}, 'nextReply.clarify'],
  ['a reply that is being written', { status: 'streaming' }, {}, undefined],
  ['a stop, though a plan is open', { status: 'aborted' }, { plan }, 'nextReply.stopped'],
  ['an open plan', {}, { plan }, 'nextReply.continue'],
  ['an open plan of a Bot that only plans', {}, { plan, mode: 'plan' }, 'nextReply.plan'],
  ['a pause for the person', { usage: { executionPause: { reason: 'needs_user' } } }, { plan }, 'nextReply.clarify'],
  ['a failed step', step('error'), {}, 'nextReply.investigate'],
  ['a failed note in the plan', step('error', 'todo_update'), {}, 'nextReply.nextSteps'],
  ['a step that the person refused', step('error', 'run_command', { status: 'denied', remembered: false, risk: 'normal', explanation: [{ axis: 'boundary', code: 'approval_user_denied', effect: 'deny' }] }), {}, undefined],
  ['an agent that is not set up', { status: 'error', errorCode: 'agent_login_required' }, {}, undefined],
])('after %s', (_name, message, state, key) => {
  // The new id is set after the spread, so the answer never shares the id of the request.
  expect(nextReply({ conversationId: id, messages: [asked, said({ ...message, id: crypto.randomUUID() })], notices: [], ...state })?.key).toBe(key)
})
