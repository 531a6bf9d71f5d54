/*
 * Tests how plan cards are stored in the messages of a group's topic and found again by cycle,
 * card or verification. Every test starts with a new store that holds a group of two Bots and one
 * current cycle. The helpers post cards into that topic, and the tests change single fields to
 * show which cards a query must leave out.
 */
import { beforeEach, expect, test, vi } from 'vitest'

import type { Group } from '#contract/groups/group.ts'
import type { GroupPlanCard } from '#contract/groups/planCard.ts'

import type { Store } from '../store.ts'
import { createBot, createRun, createTestStore, insertRow } from '../testStore.ts'
import { createPlanCard } from './testPlan.ts'

const cycleId = crypto.randomUUID()

let store: Store
let group: Group
let topicId: string
let lead: string
beforeEach((test) => {
  store = createTestStore(test)
  lead = createBot(store, 'Lead').id
  group = store.groups.create({ name: 'Team', botIds: [lead, createBot(store).id] })
  topicId = group.conversationId
  // Written straight into the table, so that the group has a current cycle which a card of another
  // cycle can differ from.
  store.database.run('INSERT INTO group_cycles (group_id, cycle_id) VALUES (?, ?)', group.id, cycleId)
})

/**
 * A stored run, for the tests in which a card's origin has to exist.
 */
const newRun = (): string => createRun(store, { botId: lead, conversationId: topicId, groupId: group.id, cycleId }).id
function post(fields: Partial<GroupPlanCard> = {}): { messageId: string; card: GroupPlanCard } {
  // The origin is a random id that belongs to no stored run unless the fields replace it.
  const card = createPlanCard({ groupId: group.id, cycleId, originRunId: crypto.randomUUID(), ...fields })
  return { messageId: store.groupPlans.create(topicId, lead, card).id, card }
}
/**
 * Without a workflow run the key is left out altogether instead of being set to undefined.
 */
const verification = (sourceRunId: string, workflowRunId?: string): GroupPlanCard['verification'] => ({
  sourceRunId,
  authorBotId: lead,
  ...(workflowRunId && { workflowRunId }),
  workspaceRoot: '/x',
  workspaceRevision: 1,
  target: 'text',
  files: ['text.md'],
  truncated: false,
})

test('a card is found by what it belongs to, the newest first', () => {
  const { groupPlans } = store
  const sourceRunId = crypto.randomUUID()
  const first = post({ verification: verification(sourceRunId) })
  const second = post()
  const found = (plan: ReturnType<typeof groupPlans.get>): string | undefined => plan?.message.id
  expect(groupPlans.get(second.messageId)).toMatchObject({ card: second.card, message: { botId: lead, role: 'assistant', content: '' } })
  // Both cards belong to this cycle, so the result shows that the later one wins.
  expect(found(groupPlans.forCycle(topicId, cycleId))).toBe(second.messageId)
  expect(found(groupPlans.byCardId(topicId, first.card.id))).toBe(first.messageId)
  expect(found(groupPlans.forVerification(topicId, cycleId, sourceRunId))).toBe(first.messageId)

  // Spoils the newest card: it keeps its cycle but lacks the rest of its fields. The lookup must
  // then give nothing and not fall back to the older, readable card.
  store.messages.update(second.messageId, { usage: { groupPlan: { id: 'odd', cycleId } } })
  expect(groupPlans.forCycle(topicId, cycleId)).toBeUndefined()
})

test('a card is replaced only by its own next state', () => {
  const { messageId, card } = post()
  // Puts a foreign key beside the card, which shows below whether an update touched the usage.
  store.database.run("UPDATE messages SET usage = json_set(usage, '$.other', 1)")
  // The message exists, but its card has another id. The update has to throw and leave the usage
  // as it was, so 'other' is still there afterwards.
  expect(() => store.groupPlans.update(messageId, { ...card, id: crypto.randomUUID() })).toThrow('group_plan_missing')
  expect(store.messages.get(messageId)?.usage).toHaveProperty('other')
  store.groupPlans.update(messageId, { ...card, status: 'ready' })
  // The foreign key is gone: a successful update replaces the whole usage and doesn't merge into
  // it.
  expect(store.messages.get(messageId)?.usage).toEqual({ groupPlan: { ...card, status: 'ready' } })
})

test('start-up finds verifications that were about to start, and plans whose verification may be missing', () => {
  const { groupPlans } = store
  const [run, workflowRunId] = [newRun(), crypto.randomUUID()]
  // The card's origin run is also the source of its verification, and both pending cards share
  // this.
  const ready = post({ status: 'ready', originRunId: run, verification: verification(run, workflowRunId) })
  const starting = post({ status: 'starting', originRunId: run, verification: verification(run) })
  // Each of these differs from the ready card in one respect that rules it out: the status, the
  // cycle, or an origin run that isn't the source of the verification.
  for (const fields of [{ status: 'started' }, { cycleId: crypto.randomUUID() }, { originRunId: newRun() }] as const) {
    post({ status: 'ready', originRunId: run, verification: verification(run), ...fields })
  }
  // The results come in the order of their message ids, which are not known beforehand, so the
  // expectation is sorted the same way.
  const pending = [
    { messageId: ready.messageId, sourceRunId: run, workflowRunId },
    { messageId: starting.messageId, sourceRunId: run },
  ].toSorted((a, b) => (a.messageId < b.messageId ? -1 : 1))
  expect(groupPlans.pendingVerifications()).toEqual(pending)
  // The argument is a cursor: the search goes on after that message id and returns what is left.
  expect(groupPlans.pendingVerifications(pending[0]?.messageId)).toEqual(pending.slice(1))

  // The workflow run has the card's own id, and that is how a plan is matched with its completed
  // verification.
  const passed = { id: starting.card.id, group_id: group.id, cycle_id: cycleId, status: 'passed', finished_at: '2026-01-02T00:00:00.000Z' }
  insertRow(store, 'group_workflow_runs', passed)
  insertRow(store, 'group_workflow_runs', { ...passed, id: ready.card.id, status: 'failed' })
  // The run finished on 2 January, so a start of 1 January includes it and one of 3 January
  // doesn't. The failed run of the other card never counts.
  expect(groupPlans.completedVerificationPlans('2026-01-01T00:00:00.000Z')).toEqual([starting.card.id])
  expect(groupPlans.completedVerificationPlans('2026-01-03T00:00:00.000Z')).toEqual([])

  // What lies 200 messages back is left alone.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 1000 })
  // The clock stands a second ahead, so these 200 messages are newer than every card and push them
  // all out of the range that is searched.
  store.database.transaction(() => {
    for (let index = 0; index < 200; index++) store.messages.create({ conversationId: topicId, role: 'user', content: '', status: 'done' })
  })
  vi.useRealTimers()
  expect([groupPlans.pendingVerifications(), groupPlans.completedVerificationPlans('')]).toEqual([[], []])
})

test('attempts are the plans that could start and the changes that the person asked for', () => {
  const [first, second] = [newRun(), newRun()]
  const { card } = post({ originRunId: first })
  post({ originRunId: second })
  // A plan that failed to start doesn't count as an attempt.
  post({ originRunId: second, startFailure: { code: 'no_input', message: { zh: '缺', en: 'No' } } })
  post({ originRunId: second, cycleId: crypto.randomUUID() })
  // Each change is logged for the first run, whatever the details say, so none of them can count
  // for the second.
  const change = (detail: object): string =>
    insertRow(store, 'audit_log', {
      at: '',
      bot_id: lead,
      run_id: first,
      kind: 'execution.todo.changed',
      detail: JSON.stringify({ actor: 'user', reasonCode: 'modify', target: card.id, ...detail }),
    })
  // Two of the four count. The third was made by a Bot, and the fourth is aimed at something other
  // than the card.
  for (const detail of [{}, {}, { actor: 'bot' }, { target: 'other' }]) change(detail)
  const attempts = (runId?: string): number => store.groupPlans.attempts(group.id, cycleId, lead, runId)
  // The first run has one plan and two changes, which makes 3. The second has one plan, since its
  // others failed to start or belong to another cycle. Without a run both are added: 3 + 1 = 4.
  expect([attempts(), attempts(first), attempts(second)]).toEqual([4, 3, 1])
})

test('the state of the attempts ends with its cycle', () => {
  const state = { cycleId, status: 'waiting', messageId: null } as const
  store.groupPlans.saveAttemptState(group.id, state)
  expect(store.groupPlans.attemptState(group.id, cycleId)).toEqual(state)
  // The state is saved for the group, but asking with another cycle must not return it.
  expect(store.groupPlans.attemptState(group.id, crypto.randomUUID())).toBeUndefined()
})
