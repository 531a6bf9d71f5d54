import { expect, test } from 'vitest'

import { SkillContractSchema } from './contract.ts'

const file = { id: 'text', path: 'text.md', kind: 'md' } as const
const step = (id: string, dependsOn: string[] = [], more: object = {}) =>
  ({ id, title: id, owner: { role: 'writer' }, task: 'Write', dependsOn, deliverables: [file], acceptance: [], ...more })
const there = { id: 'there', check: 'exists', deliverable: 'text' }

test.for<[string, object, string[]]>([
  ['a pre-check of nothing, a check without its file, and a file that it cannot read', {
    prechecks: ['Be sure', { input: 'none', check: 'exists' }],
    deliverables: [file],
    acceptance: [{ id: 'a', check: 'exists', deliverable: 'none' }, { id: 'b', check: 'hasChart', deliverable: 'text' }, { id: 'c', check: 'manual' }],
  }, ['prechecks.1.input Pre-check names no input', 'acceptance.0.deliverable Acceptance names no deliverable', 'acceptance.1.check Acceptance target incompatible']],
  ['a template of nothing', { planTemplate: true, steps: [] }, ['steps Plan template needs steps']],
  ['names that are taken', { steps: [step('a'), step('a', [], { acceptance: [there, there] })] }, [
    'steps.1.id Duplicate step', 'steps.1.acceptance.1.id Duplicate step acceptance',
  ]],
  ['a circle, with the step that leads into it', { steps: [step('late', ['a']), step('a', ['b']), step('b', ['a']), step('free')] }, [
    'steps.0.dependsOn Workflow step dependency cycle', 'steps.1.dependsOn Workflow step dependency cycle', 'steps.2.dependsOn Workflow step dependency cycle',
  ]],
  ['what nobody hands over', { steps: [step('a', [], { deliverables: [] }), step('b', ['a']), step('c', ['b'], { inputs: [{ stepId: 'a', deliverableId: 'text' }] })] }, [
    'steps.0.deliverables Dependency step produces no deliverable', 'steps.2.inputs.0 Step input names no dependency deliverable',
  ]],
  ['more to read than a step can take', {
    steps: [...Array.from({ length: 3 }, (_, index) => step(`s${index}`, [], { deliverables: Array.from({ length: 10 }, (_, id) => ({ ...file, id: `f${id}`, path: `${index}${id}${'x'.repeat(150)}.md` })) })), step('all', ['s0', 's1', 's2'])],
  }, ['steps.3.dependsOn Dependency references exceed step context limit']],
])('a contract is told of %s', ([, contract, expected]) => {
  const issues = SkillContractSchema.safeParse(contract).error?.issues ?? []
  expect(issues.map(({ path, message }) => `${path.join('.')} ${message}`)).toEqual(expected)
})
