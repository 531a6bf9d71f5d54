/*
 * Checks how tool steps are put into words: the name of a tool, the outcome of one step, the line
 * that sums up many, and the reason or summary shown for one. The expected lines are the English
 * texts, so a change to the dictionary can break them as well as a change to the logic.
 */
import { expect, test } from 'vitest'

import type { ApprovalStatus } from '#contract/approvals/policy.ts'
import { createTranslator } from '#contract/text/translator.ts'
import { toolNameKey } from '#contract/tools/names.ts'
import { PLAN_READ_ONLY } from '#contract/tools/refusal.ts'
import type { ToolStatus } from '#contract/tools/toolCall.ts'

import { isPlanReadOnly, stepOutcome, toolGroupSummary, toolStatusKey, toolSummaryLabel, type WordedStep } from './toolSteps.ts'

const t = createTranslator('en')
/**
 * A finished step to which a test adds only the facts that it is about.
 */
const step = (tool: string, facts: Partial<WordedStep> = {}): WordedStep => ({ tool, summary: '', status: 'done', exitCode: null, ...facts })

test.each([
  ['run_command', 'tool.run_command'],
  ['todo_list', 'agentWork.readPlan'],
  ['browser_network', 'browserDebug.networkLog'],
  ['browser_open', 'computerUse.tool.browser'],
  ['screenshot', 'computerUse.tool.screenshot'],
  ['computer_screenshot', 'computerUse.tool.screenshot'],
  ['computer_dance', 'tool.unknown'],
  ['read_file.times', 'tool.unknown'],
  ['', 'tool.unknown'],
])('the tool %s is called by %s', (tool, key) => expect(toolNameKey(tool)).toBe(key))

// An exit code counts only while the status is unknown: done with code 1 is no failure, but code 2
// without a status is.
test.each<[ToolStatus | undefined, ApprovalStatus | undefined, number | null, string | undefined]>([
  ['done', undefined, 1, undefined],
  ['done', 'denied', null, 'denied'],
  ['blocked', undefined, null, 'blocked'],
  ['error', 'allowed', 1, 'failed'],
  [undefined, undefined, 2, 'failed'],
  [undefined, 'expired', null, 'aborted'],
  ['done', 'auto_denied', null, 'blocked'],
])('a step that is %s, with a request that was %s and the exit code %s, ended %s', (status, approval, exitCode, outcome) => {
  expect(stepOutcome(status, approval, exitCode)).toBe(outcome)
})

test('many steps become one line that says what was done and what went wrong', () => {
  expect(toolGroupSummary([step('read_file', { summary: 'Used skill "Tides"' }), step('read_file')], t, [], true)).toContain('Used skill "Tides"')
  // The failed command still counts as run, since only denied and blocked steps are left out of
  // that count. The write stopped by the plan adds no outcome. The edit was denied because a
  // folder was added, so it counts as cancelled and not as denied.
  const steps = [
    step('read_file'), step('read_file'), step('run_command', { status: 'error' }), step('review_finding'), step('review_finding'),
    step('write_file', { status: 'blocked', summary: PLAN_READ_ONLY }),
    step('edit_file', { approval: { status: 'denied', explanation: [{ axis: 'boundary', code: 'workspace_folder_added', effect: 'info' }] } }),
  ]
  expect(toolGroupSummary(steps, t, [], true)).toBe(
    'Read 2 files · Ran a command · Note a review finding × 2 · Wrote a file · Edited a file · 1 failed · 1 cancelled',
  )
  // Of the two reads one was refused, which leaves a count of one. The command has none left, so
  // its bare name is shown.
  const refused = [step('run_command', { status: 'blocked' }), step('read_file', { status: 'blocked' }), step('read_file')]
  expect(toolGroupSummary(refused, t, [], true)).toBe('Run command · Read a file · 2 not allowed')
  // Requests without a step have only their own status to go by, and an expired one counts as
  // aborted.
  expect(toolGroupSummary([], t, [{ status: 'expired' }, { status: 'expired' }])).toBe('2 requests · 2 cancelled')
})

test('a step says why it was not done, and shows its own words where they tell more than its name', () => {
  expect(toolStatusKey(step('run_command', { status: 'blocked', approval: { status: 'denied' } }))).toBe('tool.status.userDenied')
  expect(toolStatusKey(step('run_command', { status: 'aborted', approval: { status: 'denied' } }))).toBe('tool.status.aborted')
  // The summary stands in only for an undefined output. Here an output is given, so the matching
  // summary is not looked at.
  expect(isPlanReadOnly(step('write_file', { status: 'blocked', summary: PLAN_READ_ONLY, output: '' }))).toBe(false)
  expect(toolSummaryLabel(step('read_file', { summary: 'Used skill "Letters"' }))).toBe('Used skill "Letters"')
  expect(toolSummaryLabel(step('read_file', { summary: '/a' }))).toBeUndefined()
  expect(toolSummaryLabel(step('settings_change', { summary: 'Dark theme', status: 'running' }))).toBeUndefined()
})
