import { expect, test } from 'vitest'

import type { AuditDetail } from '#contract/audit/detail.ts'
import type { AuditKind } from '#contract/audit/kind.ts'
import { createTranslator } from '#contract/text/translator.ts'

import { auditFacts } from './facts.ts'
import { auditResult } from './result.ts'
import { safeAuditText } from './safeText.ts'
import { auditSummary } from './summary.ts'

const t = createTranslator('en')

test.each<[AuditKind, AuditDetail, string, string]>([
  ['exec.finished', { toolName: 'run_command', programs: ['/usr/bin/npm', 'rm -rf /', 'node', 'tsc'], exitCode: 2 }, 'Run command npm, node', 'danger Failed (exit code 2)'],
  ['exec.finished', { exitCode: 1, stopped: true, timedOut: true }, 'Run command', 'warn Took too long'],
  ['exec.finished', { programs: ['grep'], exitCode: 1, noMatches: true }, 'Run command grep', 'muted Found nothing'],
  ['approval.resolved', { category: 'run_command', reasonCode: 'yolo', decision: 'allow', actor: 'user' }, 'Request: Run command', 'warn Allowed by auto-approve'],
  ['approval.resolved', { category: 'web', target: 'https://example.com/a?key=1', status: 'auto_denied' }, 'Request: Use the web example.com', 'warn No answer came'],
  ['web.fetched', { domain: 'example.com', target: 'other' }, 'Open web page example.com', 'muted Done'],
  ['file.written', { path: 'C:\\Users\\ana\\notes.txt' }, 'Write file notes.txt', 'muted Done'],
  ['personal_todo.changed', { reasonCode: 'created' }, 'Changed your to-dos', 'muted Changed'],
  ['autocheck.finished', { round: 2, command: 'npm test', reasonCode: 'passed' }, 'Automatic check, round 2: npm test', 'ok Passed'],
  ['image.started', { providerId: 'mine' }, 'Began to make an image · mine · Unknown model', 'muted Started'],
  ['image.finished', { reasonCode: 'timeout', modelId: 'painter' }, 'Finished making an image · an unknown service · painter', `danger ${t('errors.image_timeout')}`],
  ['policy.denied', { toolName: 'write_file', path: '/etc/hosts', reasonCode: 'outside_workplace' }, 'Held back: Write file hosts · It lies outside the working folders', 'danger Not allowed'],
  ['collaboration.queued', { collaborationAction: 'assign', targetBotName: 'Ben', taskTitle: 'Plan' }, 'Rosa gave “Plan” to Ben', 'muted Given out'],
  ['collaboration.completed', { collaborationAction: 'cancel', taskTitle: 'Plan', actor: 'user' }, 'You cancelled “Plan”', 'muted Cancelled'],
  ['memory.changed', { reasonCode: 'memory_removed' }, 'Removed a memory', 'muted Changed'],
  ['routine.resumed', { reasonCode: 'pause_all' }, 'A routine was resumed', 'muted Resumed'],
  ['acp.attach', {}, 'Editor at example.com asks', 'muted Changed'],
])('%s with %o reads "%s" and "%s"', (kind, detail, summary, result) => {
  const stored = kind === 'acp.attach' ? 'Editor at https://user:key@example.com/path\nasks' : ''
  const entry = { kind, detail, summary: stored }
  expect(auditSummary(entry, t, 'Rosa')).toBe(summary)
  const { tone, text } = auditResult(entry, t)
  expect(`${tone} ${text}`).toBe(result)
})

test('the facts of an entry are short lines, and name whoever acted', () => {
  const detail: AuditDetail = { toolName: 'run_command', category: 'run_command', programs: ['npm'], cwd: '/home/ana/website/', exitCode: 0, durationMs: 1200 }
  const facts = auditFacts({ kind: 'exec.finished', detail }, 'Rosa', t).map(({ label, value }) => `${label}: ${value}`)
  expect(facts).toEqual(['Done by: Rosa', 'Action: Run command', 'On: npm', 'Folder: website', 'Kind: Run commands', 'Exit code: 0', 'Took: 1.2 s'])
  expect(safeAuditText('a'.repeat(198) + '😀b')).toHaveLength(199)
})
