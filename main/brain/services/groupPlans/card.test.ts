/*
 * Checks how a model's proposed plan is turned into a card, or refused with words that name the
 * problem. Short step definitions go through the tool's schema and then through cardOf, with two
 * bots as possible owners and /sea as the working folder. The tests look at owners, path rewrites
 * and dropped dependencies on the resulting card, and at the thrown message for plans that can't
 * be offered.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'

import { BotSchema } from '#contract/bots/bot.ts'
import { PlanToolDeclaredObjectSchema } from '#contract/groups/planTool.ts'

import { cardOf } from './card.ts'

const bot = (name: string, description: string) => BotSchema.parse({
  id: randomUUID(), name, description, isMain: false, avatarShape: 'a', avatarColor: 'b', avatarEyes: 'c', systemPrompt: '', modelProvider: null, modelId: null,
  thinkingLevel: 'off', createdAt: '2026-01-01T00:00:00.000Z', updatedAt: '2026-01-01T00:00:00.000Z',
})
const members = [bot('Ada', 'Writes reports'), bot('Bob', 'Reviews reports')] as const
const [ada, bob] = members
const runId = randomUUID()
const origin = { members, folder: '/sea', groupId: randomUUID(), originRunId: runId, cycleId: randomUUID(), budgetRootRunId: runId, budgetUsd: null }

/**
 * The given fields are spread last, so a test replaces a whole list such as deliverables and never
 * merges into it.
 */
const step = (id: string, fields: object = {}) => ({
  id, title: `Do ${id}`, owner: { role: 'ada' }, task: 'Write it', deliverables: [{ id: 'text', path: `${id}.md`, kind: 'md' }],
  acceptance: [{ id: 'there', check: 'exists', deliverable: 'text' }], ...fields,
})
const propose = (...steps: object[]) => cardOf(PlanToolDeclaredObjectSchema.parse({ name: 'Plan', estimatedCostUsd: 1, steps }), origin)

test('a proposal becomes a card with an owner for each step and every file in the working folder', () => {
  const card = propose(
    step('write', { deliverables: [{ id: 'text', path: '/sea/out/./write.md', kind: 'md' }] }),
    step('look', { owner: { role: 'Reviews' }, dependsOn: ['write'] }),
  )
  expect(card.owners.map(({ botId }) => botId)).toEqual([ada.id, bob.id])
  // The absolute path is made relative to /sea and loses its "." part. The other step's look.md
  // stays as it was, so one rewrite is recorded.
  expect(card.delivery?.rewrites).toEqual([{ stepId: 'write', deliverableId: 'text', from: '/sea/out/./write.md', to: 'out/write.md' }])
  expect(card).toMatchObject({ status: 'pending', confirmedByUser: false })
})

test('a step that says what it reads waits for nothing else, unless its task speaks of it', () => {
  const inputs = [{ stepId: 'a', deliverableId: 'text' }]
  const card = propose(step('a'), step('b'), step('c'), step('d', { dependsOn: ['a', 'b', 'c'], inputs, task: 'Print once "Do c" is over' }))
  // Step a is kept for its input and c because the task names it. No name of b occurs in the task,
  // so b is the one dropped.
  expect(card.plan.steps.at(-1)?.dependsOn).toEqual(['a', 'c'])
  expect(card.droppedDependencies).toBe(1)
})

/**
 * Each path has 154 characters, and 155 with the step's letter in front. Three such steps hand
 * thirty files to the last one, which declares no inputs and so keeps all three dependencies.
 */
const wide = Array.from({ length: 10 }, (_, id) => ({ id: `f${id}`, path: `${id}${'x'.repeat(150)}.md`, kind: 'md' }))
const checked = wide.map(({ id }) => ({ id, check: 'exists', deliverable: id }))
test.for<[string, object[], string]>([
  ['a file outside', [step('a', { deliverables: [{ id: 'text', path: '../a.md', kind: 'md' }] })], 'outside'],
  ['an owner that could be either', [step('a', { owner: { role: 'reports' } })], `Ada (${ada.id})`],
  ['a method that nobody has', [step('a', { method: 'magic' })], 'no method "magic"'],
  ['a step that does not exist', [step('a', { dependsOn: ['b'] })], 'steps.0.dependsOn: it depends on itself'],
  ['a step that has too much to read', [
    ...['a', 'b', 'c'].map((id) => step(id, { deliverables: wide.map((file) => ({ ...file, path: `${id}${file.path}` })), acceptance: checked })),
    step('all', { dependsOn: ['a', 'b', 'c'] }),
  ], 'depends on too many files'],
])('a plan is not offered with %s', ([, steps, reason]) => {
  expect(() => propose(...steps)).toThrow(reason)
})
