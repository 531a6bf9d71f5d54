/*
 * Pins down the pure helpers behind the connection details: tool titles, the shared tool prefix,
 * the list of allowed sites, the choice of a recovery step and the state of a removal. The tests
 * are mostly tables of input and expected result, run without rendering a component. Two small
 * builders, failure and uninstall, supply complete records, so that a row names only what matters
 * to its case.
 */
import { expect, test } from 'vitest'

import type { ConnectorDiagnostics, ConnectorStartFailure } from '#contract/connectors/diagnostics.ts'
import type { ConnectorOperation } from '#contract/connectors/operation.ts'
import { createTranslator } from '#contract/text/translator.ts'

import { allowedSites } from './NetworkEditor.tsx'
import { recoveryStep } from './recoveryStep.ts'
import { sharedToolPrefix, toolTitle } from './toolTitles.ts'
import { uninstallPresentation } from './uninstallPresentation.ts'

// Covers the product name written in full, run together and only in part. In "acme_list" one of
// the two product words matches and is cut; "acme_tracker" consists of nothing else and keeps both
// words. "getXMLValue" splits only between a small and a capital letter, and "___" has no words,
// so the raw name comes back.
test.each([
  ['acme_tracker_list_ids', 'Acme Tracker', 'List IDS'],
  ['acmetracker.search', 'Acme Tracker', 'Search'],
  ['acme_list', 'Acme Tracker', 'List'],
  ['acme_tracker', 'Acme Tracker', 'Acme tracker'],
  ['files_read', 'veskbot-files', 'Read'],
  ['getXMLValue', '', 'Get xmlvalue'],
  ['___', '', '___'],
])('the tool %s of "%s" is called "%s"', (tool, product, title) => expect(toolTitle({ tool }, 'en', createTranslator('en'), [product])).toBe(title))

// A prefix needs at least two tools, and each must have a word left after it; the single tool and
// the bare "drive" therefore give undefined.
test('a first word that all tools share is left out', () => expect([['drive_list', 'drive_get'], ['drive_list'], ['drive', 'drive_get']].map(sharedToolPrefix)).toEqual(['drive', undefined, undefined]))

test('sites are taken in their plain form, or not at all', () => {
  // Case, outer blanks, the final dot and port 443 are dropped, which makes the first two sites
  // one. Another port stays.
  expect(allowedSites(' Docs.Example.com. \n\ndocs.example.com:443\nexample.com:8443')).toEqual(['docs.example.com', 'example.com:8443'])
  // A refusal yields undefined rather than an empty list. The 65 equal lines are refused although
  // equal sites are merged in the case above.
  expect(['localhost', '10.0.0.1', 'a.example.com\n'.repeat(65)].map(allowedSites)).toEqual([undefined, undefined, undefined])
})

/**
 * By default a process in the sandbox that exited with code 1 and was denied nothing.
 */
const failure = (patch: Partial<ConnectorStartFailure>): ConnectorStartFailure => ({
  reason: 'exited', outsideSandbox: false, timedOut: false, exitCode: 1, signal: null, denials: [], stderrTail: '', ...patch,
})
const site = { kind: 'network', rule: '', target: 'example.com' } as const
// The rows check precedence as well: a needed reconfirmation beats a timeout that could be
// extended, and a timeout beats the suggestion to leave the sandbox. A denial of nothing but
// network sites leads to retry instead of runAsMe.
test.each<[string, Partial<ConnectorDiagnostics>, boolean]>([
  ['reconfirm', { outsideSandbox: 'chosen', needsReconfirm: true, lastFailure: failure({ reason: 'timeout' }) }, true],
  ['runAsMe', { lastFailure: failure({ reason: 'sandbox_denied' }) }, true],
  ['retry', { lastFailure: failure({ reason: 'sandbox_denied', outsideSandbox: true }) }, true],
  ['retry', { lastFailure: failure({ reason: 'sandbox_denied', denials: [site] }) }, true],
  ['extend', { suggestion: 'ai_config_path', lastFailure: failure({ reason: 'timeout' }) }, true],
  ['retry', { lastFailure: failure({ reason: 'timeout' }) }, false],
  ['importPaths', { lastFailure: failure({ reason: 'command_not_found' }) }, true],
  ['login', { lastFailure: failure({ reason: 'password_prompt' }) }, true],
])('%s is the next step', (step, diagnostics, canExtend) => expect(recoveryStep({ outsideSandbox: 'available', needsReconfirm: false, ...diagnostics }, canExtend)).toBe(step))

/**
 * The patch goes into the inner operation, while unknown is set on the row around it.
 */
const uninstall = (patch: Partial<ConnectorOperation>, unknown = false) => ({
  id: 'o', installationId: 'i', connectorId: null, attempts: 0, unknown,
  operation: { id: 'o', installationId: 'i', connectorId: null, kind: 'uninstall' as const, state: 'running' as const, phase: 'removing' as const, failureCode: null, revision: 1, createdAt: '1', ...patch },
})
// In the last case the finished removal comes first in the list but has the later createdAt, so it
// wins over the failed one. Fields that a row leaves out aren't compared.
test.each([
  ['nothing began', 'installed', [], { status: undefined, pending: false, recoverable: false }],
  ['it runs', 'installed', [uninstall({})], { status: 'connectors.removing', pending: true }],
  ['files are left', 'removing', [uninstall({ state: 'error', failureCode: 'cleanup_incomplete' })], { status: 'connectors.cleanupIncomplete', pending: false, recoverable: true }],
  ['nobody knows', 'removing', [], { status: 'connectors.uninstallUnknown', recoverable: true }],
  ['a later one ended', 'installed', [uninstall({ state: 'done', createdAt: '2' }), uninstall({ state: 'error' })], { removed: true, recoverable: false }],
] as const)('a removal: %s', (_case, status, rows, shown) => expect(uninstallPresentation({ id: 'i', status }, rows)).toMatchObject(shown))
