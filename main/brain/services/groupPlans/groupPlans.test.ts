/*
 * Runs a real brain through its client calls, while a scripted model server speaks for the
 * coordinator and for the members. A test puts a plan before the person with `propose`, fills
 * `said` with what members will write, starts the plan and waits on events until it has come far
 * enough. `written` keeps the order of the members' writes, so repeated attempts at a step can be
 * read from it. `Held` stops a member in the middle of a step, so that a pause, a stop or a
 * restart comes at a known moment.
 */
import { execFileSync } from 'node:child_process'
import { cp } from 'node:fs/promises'
import { afterEach, beforeEach, expect, test } from 'vitest'

import type { Group } from '#contract/groups/group.ts'
import { GroupWorkflowDecisionSchema } from '#contract/groups/workflow.ts'
import type { Store } from '#store/store.ts'

import { type ChatRequest, type Piece, type Reply, texts } from '../../../../test/modelServer.ts'
import { defineService } from '../../brain.ts'
import { createDataFolder, startTestBrain, type TestBrain } from '../../testBrain.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'

let bot: TestBot
let brain: TestBrain
let store: Store
let group: Group
let members: Record<'vesk' | 'ada' | 'bob', string>

beforeEach(async () => {
  // The added service has no work of its own. Its factory is handed the brain and copies the store
  // out of it, so that tests can read and change rows directly.
  bot = await startTestBot({ services: { access: defineService((owner) => ({ store } = owner), { isFirst: true }) } })
  brain = bot.brain
  // Nobody in these tests answers a request for permission, so the write in a step has to go
  // through without one.
  await brain.client.call('permissions.set', { levels: { write_file: 'always' } })
  const create = async (name: string): Promise<string> => (await brain.client.call('bots.create', { name, description: name })).id
  members = { vesk: bot.id, ada: await create('Ada'), bob: await create('Bob') }
  group = await brain.client.call('groups.create', { name: 'Sea', botIds: Object.values(members) })
})
afterEach(() => bot[Symbol.asyncDispose]())

interface Step {
  readonly id: string
  readonly owner: 'ada' | 'bob'
  readonly dependsOn?: readonly string[]
  readonly sections?: readonly string[]
  readonly checks?: readonly object[]
}

/** Lets the coordinator propose this plan, and gives its card once the person can see it. */
async function propose(steps: readonly Step[]) {
  // A step `{ id: 'a', owner: 'ada' }` becomes the task "Do a" with the deliverable a.md and one
  // check that the file exists. With `sections` that check looks for these headings instead. The
  // path has to stay the step's id with .md, as `write` builds the same one.
  const plan = {
    name: 'Tides', estimatedCostUsd: 1,
    steps: steps.map(({ id, owner, dependsOn = [], sections, checks = [] }) => ({
      id, title: id, owner: { botId: members[owner] }, task: `Do ${id}`, dependsOn, deliverables: [{ id: 'file', path: `${id}.md`, kind: 'md', ...(sections && { sections }) }],
      acceptance: [{ id: 'there', check: sections ? 'sections' : 'exists', deliverable: 'file' }, ...checks],
    })),
  }
  // One reply with one tool call. Once it is used up, the coordinator falls back to "All is
  // done.", which ends its turn.
  said.Vesk = [[{ tool: 'group_plan', input: plan }]]
  // Both waits begin before the message is sent, since an event that came earlier would be missed.
  const shown = brain.next('groups.plan.changed')
  const ended = brain.next('chat.done', ({ botId }) => botId === members.vesk)
  await brain.client.call('chat.send', { groupId: group.id, text: 'All about tides, please' })
  // The card may be out before the coordinator has finished. Waiting for the end of its turn keeps
  // that turn from overlapping with what the test does next.
  await ended
  return shown
}

/** What the coordinator says next, and what members write into the file of each step, the first time first. */
let said: { Vesk?: Reply[]; files: Record<string, (string | Held)[]> }
/** Each file that was written, in order. */
let written: string[]
// Needs the bot that the hook above has started, and gives each test an empty script. Who is
// asking is read from the request: a prompt that names a step comes from a member, and anything
// else counts as the coordinator.
beforeEach(() => {
  said = { files: {} }
  written = []
  bot.server.answer = (request) => {
    const step = stepIn(request)
    if (step === undefined) return said.Vesk?.shift() ?? ['All is done.']
    // News of the group may follow the result of a call.
    if (request.messages.some(({ role }) => role === 'tool')) return [`${step} is written.`]
    // Without a script, step `a` writes "About a". That passes a check for existence but has no
    // headings, so a step with `sections` fails until a text is given for it.
    return write(step, said.files[step]?.shift() ?? `About ${step}`)
  }
})
/** A member that is at work, until it is told to go on. */
class Held {
  /**
   * One promise for each direction: `reached` tells the test that the member has asked for its
   * text, and `release` hands that text over. Either may come first, as a settled promise keeps
   * its value.
   */
  readonly #reached = Promise.withResolvers<void>()
  readonly #content = Promise.withResolvers<string>()
  readonly reached = this.#reached.promise
  readonly release = this.#content.resolve

  read(): Promise<string> {
    this.#reached.resolve()
    return this.#content.promise
  }
}
/**
 * Step ids have to be made of word characters, or a member's request would pass for the
 * coordinator's.
 */
const stepIn = (request: ChatRequest): string | undefined => /carry out the step "(\w+)"/.exec(texts(request).join('\n'))?.[1]
async function* write(step: string, content: string | Held): AsyncGenerator<Piece> {
  const text = typeof content === 'string' ? content : await content.read()
  // Noted only once the text is there, so a held step that is never released leaves no entry.
  written.push(step)
  yield { tool: 'write_file', input: { path: `${step}.md`, content: text } }
}

const progress = (workflowRunId: string) => brain.client.call('groups.plan.progress', { groupId: group.id, workflowRunId })
/** Waits until the plan has come this far. */
async function until(id: string, isSo: (now: Awaited<ReturnType<typeof progress>>) => boolean) {
  // The wait for the next change begins before the state is read. The other way round, a change
  // between the two would be lost and the loop could hang.
  for (;;) {
    const changed = brain.next('groups.changed')
    const now = await progress(id)
    if (isSo(now)) return now
    await changed
  }
}
/**
 * Attempts count from 0, so "blocked 2" is a step that has failed three times.
 */
const statuses = ({ steps }: Awaited<ReturnType<typeof progress>>): string[] => steps.map(({ status, attempt }) => `${status} ${attempt}`)

test('members carry out a plan together, through a failed check, a pause, a killed brain and one question to the person', async () => {
  const { messageId, card } = await propose([
    { id: 'facts', owner: 'ada' }, { id: 'figures', owner: 'bob' },
    { id: 'report', owner: 'ada', dependsOn: ['facts', 'figures'], sections: ['Summary'] },
    { id: 'look', owner: 'bob', dependsOn: ['report'], checks: [{ id: 'word', check: 'verdict', deliverable: 'file' }, { id: 'tone', check: 'manual', deliverable: 'file', text: 'Reads well' }] },
  ])
  expect(await brain.client.call('inbox.counts')).toMatchObject({ group_plan: 1 })

  // Both first steps are at work at once.
  const [facts, report, look] = [new Held(), new Held(), new Held()]
  // The first report lacks the heading, the second is held and lost to the pause, and the third
  // passes. `figures` has no script and passes at once, while `facts` is still held.
  said.files = { facts: [facts], report: ['# No summary', report, '# Summary'], look: [look] }
  await brain.client.call('groups.plan.resolve', { groupId: group.id, messageId, decision: 'start' })
  await until(card.id, (now) => statuses(now)[1] === 'passed 0')
  expect(statuses(await progress(card.id))).toEqual(['running 0', 'passed 0', 'waiting 0', 'waiting 0'])
  facts.release('Facts')

  // The report lacks its section, is sent back, and is stopped in the middle of its repair.
  await report.reached
  expect(statuses(await progress(card.id))[2]).toBe('running 1')
  await brain.client.call('groups.update', { groupId: group.id, paused: true })
  // Going on before the step is marked as paused would leave the pause untested.
  await until(card.id, ({ steps }) => steps[2]?.paused === true)
  await brain.client.call('groups.update', { groupId: group.id, paused: false })
  // The last step depends on the report, so reaching it proves that the repair after the pause has
  // passed.
  await look.reached
  expect(bot.server.requests.some((request) => texts(request).join('\n').includes('lacks sections: Summary'))).toBe(true)

  const reported = (await brain.client.call('groups.tasks', { groupId: group.id, status: 'done' })).find(({ title }) => title === 'report')
  expect(await brain.client.call('groups.tasks.brief', { groupId: group.id, taskId: reported?.id ?? '' })).toMatchObject({
    step: { index: 3, title: 'report' }, total: 4, previous: [{ title: 'facts' }, { title: 'figures' }], next: [{ title: 'look' }],
    deliverables: [{ path: 'report.md', delivered: true, open: { folderId: 'home', path: 'report.md' } }], acceptance: [{ by: 'program', state: 'pass' }],
  })

  // The process dies while the last step is at work.
  await using copy = await createDataFolder()
  // Copied before the brain stops, so the copy still has the last step at work, as after a sudden
  // death.
  await cp(bot.dataDir, copy.path, { recursive: true })
  await brain.stop()
  said.files['look'] = ['Verdict: PASS']
  // `progress` and `until` read this variable, so from here on they ask the new brain. The ids of
  // the group and its members still hold, as they come with the copied data.
  brain = await startTestBrain(copy.path)
  try {
    await until(card.id, ({ status }) => status === 'waiting')
    // `report` stands here twice though it was asked for three times, and `look` once though asked
    // for twice: the held texts were never released.
    expect(written).toEqual(['figures', 'facts', 'report', 'report', 'look'])
    const [item] = (await brain.client.call('inbox.list', {})).filter(({ kind }) => kind === 'group_plan_action')
    // `Object` turns a missing item or usage into an empty object, so that the schema reports what
    // is lacking instead of a property access failing.
    const decision = GroupWorkflowDecisionSchema.parse(Object(item && 'message' in item && item.message.usage).groupWorkflowDecision)
    expect(decision).toMatchObject({ confirmationRequired: true, reviewSteps: [{ stepId: 'look', checks: ['Reads well'] }] })
    const told = brain.next('chat.done', ({ botId }) => botId === members.vesk)
    await brain.client.call('groups.workflow.resolve', { groupId: group.id, workflowRunId: card.id, stepId: 'look', action: 'accept', confirmed: true })
    expect(await progress(card.id)).toMatchObject({ status: 'passed', passed: 4, total: 4 })
    expect(await told).toMatchObject({ usage: { groupPlanDone: { workflowRunId: card.id } } })
    const { document } = await brain.client.call('groups.plan.template', { groupId: group.id, workflowRunId: card.id })
    expect(document.contract.steps).toHaveLength(4)
  } finally {
    // The hook after each test knows only the bot from the start, so this second brain is stopped
    // here, even after a failed expectation. That also comes before the copied folder is disposed
    // of.
    await brain.stop()
  }
})

test('a review has its findings mended twice, and then the person chooses how the plan goes on', async () => {
  // One text for the first review and one after each of the two repairs. The third failure brings
  // up the question.
  said.files['look'] = Array.from({ length: 3 }, () => 'Verdict: FAIL\n- Wrong tide')
  const { messageId, card } = await propose([
    { id: 'report', owner: 'ada' },
    { id: 'look', owner: 'bob', dependsOn: ['report'], checks: [{ id: 'word', check: 'verdict', deliverable: 'file' }] },
    { id: 'print', owner: 'ada', dependsOn: ['look'] },
  ])
  const choose = (choice: 'accept' | 'continue' | 'new_plan') => brain.client.call('groups.plan.choose', { groupId: group.id, workflowRunId: card.id, choice, confirmed: true })
  await brain.client.call('groups.plan.resolve', { groupId: group.id, messageId, decision: 'start' })
  const stuck = await until(card.id, ({ choice }) => choice !== undefined)
  expect(stuck).toMatchObject({ status: 'waiting', choice: { kind: 'replan_limit', stepIds: ['look'] }, steps: [{}, { attempt: 2, verdict: { verdict: 'fail', failures: ['Wrong tide'] } }, {}] })
  expect(written).toEqual(['report', 'look', 'report', 'look', 'report', 'look'])
  expect(await brain.client.call('inbox.counts')).toMatchObject({ group_plan: 1 })
  // At this limit only "continue" and "new_plan" are offered.
  await expect(choose('accept')).rejects.toThrow('group_plan_choice_unavailable')
  await choose('continue')
  await until(card.id, ({ status }) => status === 'passed')
  expect(written.at(-1)).toBe('print')
})

test('the person is asked about a step that can\'t be done, and stops a plan for good', async () => {
  const { messageId, card } = await propose([{ id: 'a', owner: 'ada', sections: ['Summary'] }, { id: 'b', owner: 'bob', dependsOn: ['a'] }])
  // The person says something else between the proposal and the decision. The start must still put
  // the group back into the cycle that the plan belongs to.
  const answered = brain.next('chat.done')
  await brain.client.call('chat.send', { groupId: group.id, text: 'How long will it take?' })
  await answered
  const decide = (action: 'accept' | 'reassign', more = {}) =>
    brain.client.call('groups.workflow.resolve', { groupId: group.id, workflowRunId: card.id, stepId: 'a', action, confirmed: true, ...more })
  await brain.client.call('groups.plan.resolve', { groupId: group.id, messageId, decision: 'start' })
  const blocked = await until(card.id, (now) => statuses(now)[0] === 'blocked 2')
  // The first try and two repairs all write "About a", which has no Summary.
  expect([blocked.status, written]).toEqual(['waiting', ['a', 'a', 'a']])
  expect(await brain.client.call('inbox.counts')).toMatchObject({ group_plan_action: 1 })
  await expect(decide('accept')).rejects.toThrow('group_workflow_decision_unavailable')
  await expect(decide('reassign', { ownerBotId: members.bob, workflowRunId: crypto.randomUUID() })).rejects.toThrow('group_workflow_decision_unavailable')

  const held = new Held()
  // Set before the decision, as the new owner may begin at once. Now `a` passes and `b` is held,
  // which is why the stop below counts one passed step.
  said.files = { a: ['# Summary'], b: [held] }
  await decide('reassign', { ownerBotId: members.bob })
  await held.reached
  const stop = () => brain.client.call('groups.plan.stop', { groupId: group.id, workflowRunId: card.id, confirmed: true })
  const stopped = await stop()
  expect(stopped).toMatchObject({ status: 'failed', stoppedReason: 'user_stopped', passed: 1 })
  // Stopping again changes nothing and gives the plan as the first stop left it.
  expect(await stop()).toEqual(stopped)
  await expect(brain.client.call('groups.plan.template', { groupId: group.id, workflowRunId: card.id })).rejects.toThrow('group_plan_template_unavailable')
})

test('no member begins anew in a group that is dissolved in the middle of its plan', async () => {
  const { messageId } = await propose([{ id: 'a', owner: 'ada' }])
  const held = new Held()
  said.files = { a: [held] }
  await brain.client.call('groups.plan.resolve', { groupId: group.id, messageId, decision: 'start' })
  await held.reached
  await brain.client.call('groups.delete', { groupId: group.id, confirmed: true })
  await brain.stop()
  // The held member is never released, so this covers a deletion and a stop with a call still
  // open.
  expect(brain.log).toEqual([])
})

test('a plan whose money has run out goes on where it stopped, once the person adds to it', async () => {
  const { messageId, card } = await propose([{ id: 'a', owner: 'ada' }])
  const held = new Held()
  said.files = { a: [held] }
  await brain.client.call('groups.plan.resolve', { groupId: group.id, messageId, decision: 'start' })
  await held.reached
  // The cap is 10, as the receipt below shows, so a known cost of 11 is over it. It is set while
  // the member is held, so the money runs out in the middle of the step.
  store.budgets.change(card.budgetRootRunId, () => ({ knownCostUsd: 11 }))
  held.release('Half')
  const { steps: [step] } = await until(card.id, ({ stoppedReason }) => stoppedReason === 'cost')
  expect(await brain.client.call('inbox.counts')).toMatchObject({ group_plan: 1 })
  const runId = step?.executionRunId ?? ''
  // A raise of 5 lifts the cap to 15, which is above the 11 already spent.
  expect(await brain.client.call('runs.receipt', { runId })).toMatchObject({ budgetRaise: { available: true, capUsd: 10, raiseUsd: 5 } })
  const conversationId = store.runs.get(runId)?.conversationId ?? ''
  const resumed = await brain.client.call('runs.resume', { botId: members.ada, conversationId, runId, raiseBudget: true })
  await until(card.id, ({ status }) => status === 'passed')
  expect(store.runs.get(resumed.runId)).toMatchObject({ conversationId, status: 'done' })
})

test('what the person says during a plan belongs to it, and a new plan takes over what is done', async () => {
  const { messageId, card } = await propose([{ id: 'a', owner: 'ada' }, { id: 'b', owner: 'bob', dependsOn: ['a'], sections: ['Summary'] }])
  await brain.client.call('groups.plan.resolve', { groupId: group.id, messageId, decision: 'start' })
  await until(card.id, (now) => statuses(now)[1] === 'blocked 2')
  const next = await propose([{ id: 'a', owner: 'ada' }, { id: 'b', owner: 'bob', dependsOn: ['a'] }])
  // The coordinator made the last request, and it has to carry the state of the running plan.
  expect(texts(bot.server.requests.at(-1)!).join('\n')).toContain('a (Ada): done; b (Bob): waits for the person')
  // Dropping `sections` counts twice: the heading is no longer asked for, and the check turns from
  // "sections" into "exists".
  expect(next.card).toMatchObject({ cycleId: card.cycleId, replacesWorkflowRunId: card.id, relaxations: [{ stepId: 'b', detail: { change: 'sections', removed: ['Summary'] } }, { detail: { change: 'check_changed' } }] })
  const start = (decision: 'start' | 'start_relaxed') => brain.client.call('groups.plan.resolve', { groupId: group.id, messageId: next.messageId, decision })
  await expect(start('start')).rejects.toThrow('group_plan_relaxed')
  await start('start_relaxed')
  // Asks with the id of the replaced plan on purpose, as progress has to lead on to the plan that
  // took its place.
  await until(card.id, ({ status }) => status === 'passed')
  expect(await progress(card.id)).toMatchObject({ workflowRunId: next.card.id })
  // `a` is written once, since the new plan takes it over. `b` fails three times under the old
  // plan and passes once under the new one.
  expect(written).toEqual(['a', 'b', 'b', 'b', 'b'])
})

test('members that work at the same time in a repository get a copy each, and the next step has what both did', async () => {
  await using repository = await createDataFolder()
  // The name and address go along with each call, so a commit needs no git settings on the
  // machine.
  const git = (...args: string[]): string =>
    execFileSync('git', ['-C', repository.path, '-c', 'user.name=P', '-c', 'user.email=p@example.com', ...args], { stdio: ['ignore', 'pipe', 'pipe'] }).toString()
  git('init', '--initial-branch=main')
  git('commit', '--allow-empty', '-m', 'first')
  // Adding a folder takes no path, so the one to pick is laid out beforehand.
  brain.picks.push(repository.path)
  await brain.client.call('groups.folders.add', { groupId: group.id })

  const { messageId, card } = await propose([{ id: 'a', owner: 'ada' }, { id: 'b', owner: 'bob' }, { id: 'c', owner: 'ada', dependsOn: ['a', 'b'] }])
  const [a, b, c] = [new Held(), new Held(), new Held()]
  said.files = { a: [a], b: [b], c: [c] }
  await brain.client.call('groups.plan.resolve', { groupId: group.id, messageId, decision: 'start' })
  await Promise.all([a.reached, b.reached])
  expect((await progress(card.id)).steps.map(({ workspace }) => workspace)).toEqual(['own', 'own', undefined])
  // While the coordinator is at work in the group's folder, nobody changes that.
  const talking = Promise.withResolvers<void>()
  // The reply sends one word and then stays open, which keeps the coordinator at work until
  // `talking` is resolved.
  said.Vesk = [(async function* () { yield 'Well'; await talking.promise })()]
  const begun = brain.next('chat.delta', ({ botId }) => botId === members.vesk)
  await brain.client.call('chat.send', { groupId: group.id, text: 'How is it going?' })
  await begun
  a.release('A')
  b.release('B')
  // Both members are done, but their copies have to wait in "merging" for as long as the
  // coordinator talks.
  await until(card.id, ({ steps }) => steps.filter(({ workspace }) => workspace === 'merging').length === 2)
  talking.resolve()
  await c.reached
  expect((await progress(card.id)).steps.map(({ workspace }) => workspace)).toEqual(['merged', 'merged', undefined])
  // The empty string at the end comes from splitting after the last newline.
  expect(git('ls-files').split('\n')).toEqual(['a.md', 'b.md', ''])
  c.release('C')
  await until(card.id, ({ status }) => status === 'passed')
  expect((await brain.client.call('groups.get', { groupId: group.id })).memberWorkspaces?.map(({ state }) => state)).toEqual(['integrated', 'integrated'])
})
