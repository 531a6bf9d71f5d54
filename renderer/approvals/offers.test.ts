/*
 * Pins down which ways of allowing `approvalOffers` gives for a request. The table overlays small
 * changes on one pending approval and compares the kinds that come back, order included. The last
 * test looks at the answers instead, because a paused connection keeps its button and only loses
 * the scope sent with it.
 */
import { expect, test } from 'vitest'

import type { Approval } from '#contract/approvals/approval.ts'
import { createTranslator } from '#contract/text/translator.ts'

import { approvalOffers } from './offers.ts'

const id = crypto.randomUUID()
const request: Approval = {
  id, botId: id, runId: id, messageId: id, toolCallId: 'call', category: 'run_command', risk: 'normal', title: 'Run a command',
  facts: [{ kind: 'program', value: 'npm' }], canRemember: true, isolation: { available: true }, status: 'pending', remembered: false,
  expiresAt: '2026-03-04T08:30:00.000Z', createdAt: '2026-03-04T08:00:00.000Z', resolvedAt: null,
}
const secretUses = [{ name: 'TOKEN', revision: 1 }]

// The base request has `canRemember: true`, so rows about another lasting offer switch it off to
// keep 'always' out of the result. Rows that leave it on and still expect only 'once' show that
// something else suppresses 'always'.
test.for<[what: string, changes: Partial<Approval>, paused: boolean, offers: string[]]>([
  ['a command that may be remembered', {}, false, ['once', 'always']],
  ['nothing lasting, once nobody waits', {}, true, ['once']],
  ['nothing lasting for what is dangerous', { risk: 'danger', secretUses, canRememberSecrets: true }, false, ['once']],
  ['a program that has to run directly', { risk: 'danger', canRemember: false, directRunRemember: { folder: '/site', program: 'make' } }, false, ['once', 'directRun']],
  ['a secret', { canRemember: false, secretUses, canRememberSecrets: true }, false, ['once', 'secrets']],
  ['no secret with an odd name', { canRemember: false, secretUses: [...secretUses, { name: 'token', revision: 1 }], canRememberSecrets: true }, false, ['once']],
  ['a routine’s later runs', { canRemember: false, source: 'routine', routineRunId: id, canPreauthorize: true }, false, ['once', 'always']],
  ['a site for the conversation', { canRemember: false, category: 'web', conversationWebDomain: 'example.org' }, false, ['once', 'website']],
  ['no more than the search', { searchDisclosure: { provider: 'bing', querySummary: 'weather' } }, false, ['once']],
  ['the configuration of other tools only once', { category: 'read_ai_config' }, false, ['once']],
])('allows %s', ([, changes, paused, offers]) => {
  // `connectorScope` has to be passed but changes nothing here, as no row sets `connectorConsent`.
  const offered = approvalOffers({ ...request, ...changes }, { paused, connectorScope: 'once' }, createTranslator('en'))
  expect(offered.map(({ kind }) => kind)).toEqual(offers)
})

test('a connection is allowed as far as the person chose, unless nobody waits any more', () => {
  // `canRemember` is still true in this request, yet a single answer is expected: a connection's
  // lasting choice travels inside the 'once' offer, not in an 'always' one.
  const connection: Approval = { ...request, category: 'connector', connectorConsent: { connectorId: id, revision: 1 } }
  const answers = [false, true].map((paused) => approvalOffers(connection, { paused, connectorScope: 'all' }, createTranslator('en')).map(({ answer }) => answer))
  expect(answers).toEqual([[{ connectorConsent: 'all' }], [{}]])
})
