/*
 * Drives plans through passing, objecting, skipping and accepting with the functions of steps.ts
 * alone, on plain objects without a store. Each call gives a new workflow, so a test can branch
 * from an earlier state and compare. What may begin next is read from startableSteps, and what the
 * person has to choose from progress.hold, which answerFindings sets or clears.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'

import type { GroupWorkflow } from '#store/plans/groupWorkflowsRepo.ts'

import { acceptFindings, answerFindings, isComplete, personalChecks, skipStep, startableSteps, stepOf, withStep } from './steps.ts'
import { createWorkflow } from './testWorkflow.ts'

const [ann, bob] = [randomUUID(), randomUUID()]
const startable = (workflow: GroupWorkflow): string[] => startableSteps(workflow).map(({ stepId }) => stepId)
const pass = (workflow: GroupWorkflow, ...ids: string[]): GroupWorkflow => ids.reduce((changed, id) => withStep(changed, id, { status: 'passed' }), workflow)
/**
 * The findings are answered at once, so the result may already have the authors back at ready and
 * the review waiting for them.
 */
const object = (workflow: GroupWorkflow, id: string): GroupWorkflow =>
  answerFindings(withStep(workflow, id, { status: 'passed', verdict: { verdict: 'fail', failures: ['Wrong'] } }))

test('steps begin once all that they build on has passed or was left out', () => {
  const begun = createWorkflow([{ id: 'a' }, { id: 'b' }, { id: 'c', dependsOn: ['a', 'b'] }])
  expect(startable(begun)).toEqual(['a', 'b'])
  expect(startable(pass(begun, 'a'))).toEqual(['b'])
  // No findings were given to this step, so it becomes skipped, which counts as settled for the
  // step that builds on it.
  const last = skipStep(pass(begun, 'a'), 'b')
  expect(startable(last)).toEqual(['c'])
  expect([isComplete(last), isComplete(pass(last, 'c'))]).toEqual([false, true])
})

/**
 * The review's dependencies are also its authors: a and b get its findings, while print waits
 * behind it.
 */
const review = [{ id: 'a', botId: ann }, { id: 'b', botId: bob }, { id: 'review', dependsOn: ['a', 'b'] }, { id: 'print', dependsOn: ['review'] }]

test('what a review finds is mended by the authors and looked into again, before the next steps begin', () => {
  const found = object(pass(createWorkflow(review), 'a', 'b'), 'review')
  expect(startable(found)).toEqual(['a', 'b'])
  // Attempts start at 0 and passing doesn't raise them, so the first repair makes it 1.
  expect(stepOf(found, 'a')).toMatchObject({ attempt: 1, findings: ['Wrong'] })
  expect(startable(pass(found, 'a'))).toEqual(['b'])
  const mended = pass(found, 'a', 'b')
  expect(startable(mended)).toEqual(['review'])
  expect(startable(withStep(mended, 'review', { status: 'passed', verdict: { verdict: 'pass', failures: [] } }))).toEqual(['print'])
})

test('after two repairs the person chooses, and what they choose lets the rest begin', () => {
  let plan = object(pass(createWorkflow(review), 'a', 'b'), 'review')
  // The objection before the loop used the first repair and the one in round 1 uses the second.
  // The objection in round 2 finds reviewRounds at 2, the limit, and sets the hold.
  for (let round = 1; round <= 2; round++) {
    expect(plan.progress.hold).toBeUndefined()
    plan = object(pass(plan, 'a', 'b'), 'review')
  }
  expect(plan.progress.hold).toEqual({ kind: 'replan_limit', stepIds: ['review'] })
  expect(startable(plan)).toEqual([])
  const taken = answerFindings({ ...plan, takesFindings: true })
  expect([taken.progress.hold, startable(taken)]).toEqual([undefined, ['print']])
})

test('a repair that the person leaves out asks whether the findings may stay', () => {
  const plan = object(pass(createWorkflow(review), 'a', 'b'), 'review')
  // With findings, leaving out a puts it back to passed. The review stays unsettled, since b still
  // has findings to mend.
  const half = answerFindings(skipStep(plan, 'a'))
  expect([half.progress.hold, startable(half)]).toEqual([undefined, ['b']])
  // Now no author has findings left, so the review returns to passed with its failed verdict and
  // isFixSkipped. That flag keeps answerFindings from sending the authors off again.
  const skipped = answerFindings(skipStep(half, 'b'))
  expect(skipped.progress.hold).toEqual({ kind: 'fix_skipped', stepIds: ['review'] })
  expect(startable(skipped)).toEqual([])
  const accepted = answerFindings(acceptFindings(skipped))
  expect([accepted.progress.hold, startable(accepted)]).toEqual([undefined, ['print']])
})

test('the person is asked for what only they can judge, of the work that was done', () => {
  const acceptance = [{ id: 'tone', check: 'manual', text: 'Sounds right' }] as const
  const plan = createWorkflow([{ id: 'a', acceptance: [...acceptance] }, { id: 'b', acceptance: [...acceptance] }])
  const work = { taskId: randomUUID(), runId: randomUUID() }
  // Both steps have the same manual check, but b was skipped, so only the check of a is asked for.
  const done = skipStep(withStep(plan, 'a', { ...work, status: 'passed', attempt: 1 }), 'b')
  expect(personalChecks(done)).toEqual([{ stepId: 'a', title: 'a', taskId: work.taskId, executionRunId: work.runId, attempt: 1, checks: ['Sounds right'] }])
})
