/*
 * Runs plans as a tool call hands them in through three schemas and compares only whether they
 * parse. The fixtures build on one valid step, so each rejected plan should fail for the reason
 * that its title names.
 */
import { expect, test } from 'vitest'

import { PlanToolDeclaredObjectSchema, PlanToolMethodObjectSchema, PlanToolObjectSchema } from './planTool.ts'

/**
 * The spaces around the path are trimmed before its length is checked, so this one passes while a
 * lone space fails.
 */
const deliverables = [{ id: 'd', path: ' report.md ', kind: 'md' }]
const exists = { id: 'a', deliverable: 'd', check: 'exists' }
const step = { id: 's', title: 'Write', owner: { role: 'writer' }, task: 'Write it', deliverables, acceptance: [exists] }
/**
 * Without both fields, a step parses only if it names a method.
 */
const { deliverables: _, acceptance: __, ...bare } = step
const plan = (steps: unknown[], more = {}) => ({ name: 'Plan', estimatedCostUsd: 0, steps, ...more })
const disposition = { action: 'split_step', stepId: 's', reason: 'Too long' }
/**
 * Overrides fields of a valid check, so that the outcome hangs on this one item.
 */
const judged = (item: object) => plan([{ ...step, acceptance: [{ ...exists, ...item }] }])

// The same step 21 times breaks only the count, since these schemas don't compare ids. A
// disposition fails the first schema because strict objects refuse unknown keys.
test.each([
  ['a step', PlanToolObjectSchema, plan([step]), true],
  ['21 steps', PlanToolObjectSchema, plan(Array.from({ length: 21 }, () => step)), false],
  ['an empty path', PlanToolObjectSchema, plan([{ ...step, deliverables: [{ ...deliverables[0], path: ' ' }] }]), false],
  ['a line break in a path', PlanToolObjectSchema, plan([{ ...step, deliverables: [{ ...deliverables[0], path: 'a\nb' }] }]), false],
  ['a disposition', PlanToolObjectSchema, plan([step], { disposition }), false],
  ['a disposition', PlanToolMethodObjectSchema, plan([step], { disposition }), true],
  ['a method alone', PlanToolMethodObjectSchema, plan([{ ...bare, method: 'Draft' }]), true],
  ['neither method nor deliverables', PlanToolMethodObjectSchema, plan([bare]), false],
  ['a plain check with a minimum', PlanToolDeclaredObjectSchema, judged({ min: 1 }), false],
  ['citations without a minimum', PlanToolDeclaredObjectSchema, judged({ check: 'minCitations' }), false],
  ['citations with one', PlanToolDeclaredObjectSchema, judged({ check: 'minCitations', min: 1 }), true],
  ['a person who is told nothing', PlanToolDeclaredObjectSchema, judged({ check: 'manual' }), false],
])('a plan with %s', (_name, schema, input, isValid) => {
  expect(schema.safeParse(input).success).toBe(isValid)
})
