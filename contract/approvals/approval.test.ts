/*
 * Checks which combinations of fields the schemas for approvals, grants and policy steps accept.
 * The cases are small parts spread over a valid base object, so a result depends on the fields
 * that the part names. Refused approvals are compared by message, grants and policy steps by
 * success alone.
 */
import { describe, expect, it } from 'vitest'

import { ApprovalSchema } from './approval.ts'
import { GrantSchema } from './grant.ts'
import { PolicyStepSchema } from './policy.ts'

const id = crypto.randomUUID()
const at = new Date(0).toISOString()
const digest = 'a'.repeat(64)
/**
 * The base is a chat's card: it has no source and no routineRunId, so its origin falls back to
 * "chat". With normal risk and nothing to remember it passes every refinement, which the empty
 * part in the first list confirms.
 */
const approval = {
  id,
  botId: id,
  runId: id,
  messageId: id,
  toolCallId: 'call',
  category: 'web',
  risk: 'normal',
  title: 'May I?',
  facts: [],
  canRemember: false,
  expiresAt: at,
  isolation: { available: true },
  status: 'pending',
  remembered: false,
  createdAt: at,
  resolvedAt: null,
}
const draft = {
  identity: 'user',
  target: 'all',
  connectorId: id,
  tool: 'send',
  revision: 1,
  catalogVersion: 0,
  contentDigest: digest,
  contentLength: 1,
  editable: true,
  canRememberTool: true,
  canRememberTarget: false,
}
const command = { category: 'run_command', risk: 'danger' }
const program = { folder: '/a', program: 'make' }
/**
 * Consent to a connection is valid only together with a grant scope for the same connector, so the
 * cases add one: with this id it passes, with a random one it is refused.
 */
const consent = { category: 'connector', canRemember: true, connectorConsent: { connectorId: id, revision: 1 } }
const connector = (connectorId: string) => ({ kind: 'connector', connectorId })
const app = { id: 'app', name: 'App', suggested: true, blocked: false }
const computer = { apps: [app], reason: 'first', coordinatesRequested: false, providerName: null, alwaysAppIds: [] }

describe('an approval', () => {
  // These parts sit at the edge of a rule. A routine's card may be remembered here only because it
  // is "send_out" and its draft has canRememberTool; and "directRunRemember: false" is fine for a
  // routine, while a folder and program are not.
  it.each([
    {},
    { taskWebRead: true },
    { canRemember: true, grantScope: { kind: 'web_read' } },
    { source: 'routine', routineRunId: id, canPreauthorize: true },
    { category: 'send_out', routineRunId: id, canRemember: true, draft },
    { category: 'memory' },
    { category: 'computer', computer },
    { ...command, directRunRemember: program },
    { ...command, directRunRemember: false, routineRunId: id },
    { ...consent, grantScope: connector(id) },
  ])('may hold %j', (part) => {
    // Comparing the error, not the success flag, makes a failing case print the issues that were
    // found.
    expect(ApprovalSchema.safeParse({ ...approval, ...part }).error).toBeUndefined()
  })

  // A part must break exactly one rule, because the whole list of messages is compared. A new case
  // that breaks two refinements yields two messages and fails, even if the expected one is among
  // them.
  it.each([
    ['Invalid approval origin', { source: 'chat', routineRunId: id }],
    ['Invalid approval origin', { source: 'trial' }],
    ['Invalid approval origin', { routineRunId: id, canRemember: true }],
    ['Invalid approval origin', { canPreauthorize: true }],
    ['Memory confirmation cannot grant authority', { category: 'memory', canRemember: true }],
    ['Invalid connection network approval', { connectorNetworkSite: 'a.example' }],
    ['Invalid computer approval', { computer }],
    ['Invalid conversation website consent', { taskWebRead: true, conversationWebDomain: 'a.example' }],
    ['Invalid conversation website consent', { taskWebRead: true, risk: 'danger' }],
    ['Invalid session command consent', { editorSession: true }],
    ['Invalid login approval', { category: 'connector', login: { site: 'https://a.example', accounts: [{ id, label: 'a' }] } }],
    ['Invalid direct-run consent', { ...command, directRunRemember: program, routineRunId: id }],
    ['Invalid connector consent', { ...consent, grantScope: connector(crypto.randomUUID()) }],
  ])('is refused with "%s": %j', (message, part) => {
    const { error } = ApprovalSchema.safeParse({ ...approval, ...part })
    expect(error?.issues.map((issue) => issue.message)).toEqual([message])
  })
})

// The scope's kind must belong to the category, and "computer" also needs a group: the same apps
// scope passes with groupId and fails without it. "read_ai_config" has no row in the table of
// scopes, so a folder is refused for it.
it.each([
  [{ category: 'web', scope: { kind: 'web_read' } }, true],
  [{ category: 'computer', scope: { kind: 'apps', apps: ['a'] }, groupId: id }, true],
  [{ category: 'computer', scope: { kind: 'apps', apps: ['a'] } }, false],
  [{ category: 'read_ai_config', scope: { kind: 'folder', path: '/a' } }, false],
  [{ category: 'web', scope: { kind: 'folder', path: '/a' } }, false],
])('a grant of %j: %s', (part, isValid) => {
  const grant = { id, botId: id, createdAt: at, revokedAt: null, ...part }
  expect(GrantSchema.safeParse(grant).success).toBe(isValid)
})

// The step carries a source, which is level metadata; changing only the axis from "level" to
// "grant" is what makes it invalid.
it('tells of a level on its own axis only', () => {
  const step = { code: 'a', effect: 'ask', source: 'bot' }
  expect(PolicyStepSchema.safeParse({ ...step, axis: 'level' }).success).toBe(true)
  expect(PolicyStepSchema.safeParse({ ...step, axis: 'grant' }).success).toBe(false)
})
