/*
 * Checks recipientsOf against a small group in which two members share a name. The first test
 * looks at which run a draft joins, the second at drafts that go out without a run or are refused
 * altogether.
 */
import { expect, test } from 'vitest'

import type { LiveRun } from '../../base/liveWork.ts'
import { exampleGroup, exampleMembers } from '../exampleGroup.ts'
import { recipientsOf } from './recipients.ts'

const members = exampleMembers('Rosa', 'Anna', 'Ben', 'Ben')
/**
 * The second Ben is left out here but stays in members, which is what makes the bare name
 * ambiguous.
 */
const [rosa, anna, ben] = members.map(({ id, name }) => ({ id, name })) as [{ id: string; name: string }, { id: string; name: string }, { id: string; name: string }]
const { id: groupId, conversationId, coordinatorBotId } = exampleGroup(members)
const run = (botId: string, change: Partial<LiveRun> = {}): LiveRun => ({ botId, groupId, conversationId, state: 'running', ...change })
/**
 * Anna works in a thread of this group and also in another group. If the group were not compared,
 * she would have two candidates and her case would find no run.
 */
const runs = new Map([
  ['coordinator', run(rosa.id)],
  ['task', run(anna.id, { conversationId: 'thread' })],
  ['elsewhere', run(anna.id, { groupId: 'other' })],
])
const draft = (text: string, ...picks: (typeof rosa)[]) => ({ text, picks, files: [], stored: [] })
const options = { members, runs, groupId, conversationId, coordinatorBotId, isWaiting: false, mode: 'steer' as const }

// Ben's pick carries his id, so his name is settled here although two members bear it.
test.each([
  ['nobody, the coordinator’s work here', draft('Faster'), 'coordinator'],
  ['one member, its work wherever in the group that is', draft('@Anna faster', anna), 'task'],
  ['two members, nobody’s work', draft('@Anna @Rosa stop', anna, rosa), undefined],
  ['a member without work, nobody’s', draft('@Ben look', ben), undefined],
])('a message that names %s is added to', (_, written, runId) => {
  expect(recipientsOf(written, options)?.run?.runId).toBe(runId)
})

test('a message is sent by itself while somebody waits for a decision, and not at all when a name fits two members', () => {
  expect(recipientsOf(draft('Faster'), { ...options, isWaiting: true })).toEqual({ mentions: [] })
  expect(recipientsOf(draft('@Ben look'), options)).toBeUndefined()
  // Two running works of the coordinator in the same conversation leave no single one to add to.
  expect(recipientsOf(draft('Faster'), { ...options, runs: new Map([...runs, ['second', run(rosa.id)]]) })).toBeUndefined()
})
