/*
 * Checks the rules of a group's plan by parsing small plans and comparing the issues that come
 * back. Two builders make a plan that passes as it stands, and each case changes only what its
 * rule looks at. The issues are flattened to text, so a case pins the message, the path and the
 * order at once.
 */
import { describe, expect, it } from 'vitest'

import { GroupPlanSchema, GROUP_PLAN_MAX_CHARS, stepKey } from './plan.ts'

/**
 * Valid alone: the one deliverable has an automatic check, and its path follows the id, so steps
 * with different ids don't collide. Fields in `part` replace whole defaults, they aren't merged.
 */
const step = (id: string, dependsOn: string[] = [], part: object = {}) => ({
  id,
  title: id,
  owner: { role: 'writer' },
  task: 'Write\n\tit',
  dependsOn,
  deliverables: [{ id: 'out', path: `${id}.md`, kind: 'md' }],
  acceptance: [{ id: 'there', check: 'exists', deliverable: 'out' }],
  ...part,
})
const plan = (...steps: object[]) => ({ name: 'Plan', estimatedCostUsd: 1, steps })

/**
 * Gives an empty list for a valid plan. An issue of the whole plan has no path and so ends in a
 * space.
 */
const issues = (value: object) =>
  GroupPlanSchema.safeParse(value).error?.issues.map(({ message, path }) => `${message} ${path.join('.')}`) ?? []

describe('a plan', () => {
  it('fills in what its steps leave out', () => {
    const { dependsOn: _, ...bare } = step('a')
    expect(GroupPlanSchema.parse(plan(bare)).steps[0]).toMatchObject({ dependsOn: [], inputs: [], maxFixRounds: 2 })
  })

  // In the circle, the walk from c opens c, a and b, then meets a again while it is open. All
  // three stay open and are reported, while d ends as sound. In the collision case, NFKC and lower
  // case turn all three paths into "a.md", so the second and third are reported.
  it.each([
    ['the same step twice', plan(step('a'), step('a', [], { deliverables: [{ id: 'out', path: 'b.md', kind: 'md' }] })), ['plan_duplicate_id steps.1']],
    ['a step that is missing', plan(step('a', ['b'])), ['plan_dependency_missing steps.0.dependsOn']],
    [
      'a circle, and what depends on it',
      plan(step('c', ['a']), step('a', ['b']), step('b', ['a']), step('d')),
      [0, 1, 2].map((index) => `plan_dependency_cycle steps.${index}.dependsOn`),
    ],
    [
      'a step that waits for itself',
      plan(step('a', ['a'])),
      ['plan_dependency_missing steps.0.dependsOn', 'plan_dependency_cycle steps.0.dependsOn'],
    ],
    [
      'files that some systems take for one',
      plan(step('a'), step('A'), step('b', [], { deliverables: [{ id: 'out', path: 'ａ.md', kind: 'md' }] })),
      [1, 2].map((index) => `plan_output_collision steps.${index}.deliverables.0.path`),
    ],
    [
      'a file that only a person checks',
      plan(step('a', [], { acceptance: [{ id: 'look', check: 'manual', text: 'Is it good?' }] })),
      ['plan_automatic_check_required steps.0.deliverables.0'],
    ],
    [
      'a manual check without words',
      plan(step('a', [], { acceptance: [{ id: 'x', check: 'exists', deliverable: 'out' }, { id: 'look', check: 'manual' }] })),
      ['acceptance_manual_text_required steps.0.acceptance.1.text', 'plan_manual_text_required steps.0.acceptance.1.text'],
    ],
    [
      'checks that their file cannot meet',
      plan(
        step('a', [], {
          acceptance: [
            { id: 'x', check: 'sections', deliverable: 'out' },
            { id: 'y', check: 'hasChart', deliverable: 'out' },
            { id: 'z', check: 'exists', deliverable: 'other' },
          ],
        }),
      ),
      [
        'plan_sections_missing steps.0.acceptance.0.check',
        'plan_type_mismatch steps.0.acceptance.1.check',
        'plan_deliverable_missing steps.0.acceptance.2.deliverable',
      ],
    ],
    [
      'an input from a step that it does not wait for',
      plan(step('a'), step('b', [], { inputs: [{ stepId: 'a', deliverableId: 'out' }] })),
      ['plan_input_reference_invalid steps.1.inputs.0'],
    ],
  ])('reports %s', (_, value, expected) => {
    expect(issues(value)).toEqual(expected)
  })

  it('has a limit as a whole', () => {
    const steps = (length: number) => {
      // One task holds at most 8000 characters, so eight of 7500 carry most of the size and the
      // ninth takes the rest. The defaults are spelled out because the limit is measured after
      // parsing has filled them in.
      const filler = Array.from({ length: 9 }, (_, index) => step(`s${index}`, [], { inputs: [], maxFixRounds: 2, task: 'a'.repeat(index < 8 ? 7500 : length) }))
      return plan(...filler)
    }
    // The empty ninth task is only measured here, never parsed. Each further "a" adds exactly one
    // character to the JSON.
    const rest = GROUP_PLAN_MAX_CHARS - JSON.stringify(steps(0)).length
    expect(issues(steps(rest))).toEqual([])
    expect(issues(steps(rest + 1))).toEqual(['plan_size_invalid '])
  })

  it('names no step like a property of every object', () => {
    expect(['a-1', 'constructor', '__proto__', 'a'.repeat(41)].map((key) => stepKey.safeParse(key).success)).toEqual([true, false, false, false])
  })
})
