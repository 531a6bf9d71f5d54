/*
 * Plays author and reviewer against one scripted model server and checks what the client then sees
 * of reviews, findings and evidence. The server tells the two apart by a phrase in the request and
 * takes the next reply from the queue of whoever is asking. What the reviewer was sent is
 * collected, so that tests can check which changes it got to see. Files are written by real
 * commands, and queues, topic and target are set anew before each test.
 */
import { realpath, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test } from 'vitest'

import { texts } from '../../../../test/modelServer.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'
import { createDataFolder } from '../../testBrain.ts'
import { allowCommands } from '../../testCommands.ts'

/**
 * The topic and target below name the same conversation in the two forms that the client's methods
 * take.
 */
let bot: TestBot
let topic: { botId: string; conversationId: string }
let target: { conversationKey: `dm:${string}`; topicId: string }
/** What the author and the reviewer say next. */
let author: (string | { tool: string; input: object })[]
let reviewer: typeof author
/**
 * The full text of each request made for a reviewer. The first entry is therefore the opening
 * request of the first review.
 */
let reviewed: string[]

beforeEach(async () => {
  bot = await startTestBot({ services: { zAllowed: allowCommands({ isConfined: false }) } })
  const [{ id: conversationId } = { id: '' }] = await bot.brain.client.call('topics.list', { botId: bot.id })
  topic = { botId: bot.id, conversationId }
  target = { conversationKey: `dm:${bot.id}`, topicId: conversationId }
  author = []
  reviewer = []
  reviewed = []
  bot.server.answer = (request) => {
    const all = texts(request).join('\n')
    // An empty queue gives a plain closing text, so a test needs to script only the replies that
    // matter to it.
    if (!all.includes('You review code')) return [author.shift() ?? 'Done']
    reviewed.push(all)
    return [reviewer.shift() ?? 'Reviewed']
  }
})
afterEach(() => bot[Symbol.asyncDispose]())

/** Until the author is done: its reviewer is earlier. */
const ask = (text: string) =>
  Promise.all([bot.brain.next('chat.done', ({ conversationId }) => conversationId === topic.conversationId), bot.ask(text)])

/**
 * Needed once per topic here: the second review in the first test starts without loading the tools
 * again.
 */
const load = { tool: 'tool_discover', input: { groups: ['review'] } }
const run = (command: string) => ({ tool: 'run_command', input: { command } })
const start = { tool: 'review_start', input: {} }
/**
 * Gives no endLine, and the stored finding is expected to have its line, 2, as the end.
 */
const finding = { tool: 'review_finding', input: { path: 'a.js', line: 2, severity: 'bug', message: 'Divides by zero' } }

test('a finding stands at its line until the next review, and whoever reviews only reads', async () => {
  const { client } = bot.brain
  // Before the first review there is no run to point to and nothing that could be compared.
  expect(await client.call('changes.reviews', target)).toEqual({ runId: null, freshness: 'unavailable', findings: [] })
  const { id: reviewerId } = await client.call('bots.create', { description: 'Reads code', name: 'Critic', systemPrompt: 'You are strict.' })
  // With no other Bot that has the built-in role, the author is its own reviewer.
  expect(await client.call('changes.reviewers', target)).toMatchObject({ authorId: bot.id, reviewerId: bot.id, defaultId: null, builtinMissing: true })
  // The choice holds for one review. The second one below goes back to the author.
  await client.call('changes.reviewerSet', { ...target, botId: reviewerId, review: { scope: 'turn' } })

  author = [run('printf "a\\n1/0\\n" > a.js'), 'Written', load, start, 'There is one finding']
  // The second finding lies outside the folder and the command isn't offered to a reviewer. One
  // stored finding and the freshness "current" show that neither got through.
  reviewer = [finding, { tool: 'review_finding', input: { path: '../b.js', severity: 'bug', message: 'Elsewhere' } }, run('rm a.js'), 'One fault']
  await ask('Write')
  // Listens before the turn begins, since the event is sent while it is still running.
  const told = bot.brain.next('changes.changed', ({ reason }) => reason === 'review')
  // This turn changes no files, so the scope "turn" reaches back to the one that wrote a.js.
  await ask('Review')
  expect(await told).toMatchObject({ conversationKey: target.conversationKey, topicId: topic.conversationId })
  expect(reviewed[0]).toContain('You are strict.')
  expect(reviewed[0]).toContain('+1/0')
  const found = await client.call('changes.reviews', target)
  expect(found).toMatchObject({ freshness: 'current', reviewerName: 'Critic', findings: [{ path: 'a.js', line: 2, endLine: 2, state: 'open', runId: found.runId }] })

  await client.call('changes.reviewUpdate', { ...target, ids: found.findings.map(({ id }) => id), state: 'sent' })
  expect(await client.call('changes.reviews', target)).toMatchObject({ findings: [{ state: 'sent' }] })
  author = [run('printf "a\\n1/1\\n" > a.js'), 'Mended', start, 'Clean']
  await ask('Fix it')
  // The new content of a.js gives another hash. The finding stays until a new review takes its
  // place.
  expect(await client.call('changes.reviews', target)).toMatchObject({ freshness: 'stale', findings: [{ state: 'sent' }] })
  await ask('Review again')
  const clean = await client.call('changes.reviews', target)
  expect(clean).toMatchObject({ freshness: 'current', findings: [] })
  // The author reviewed its own code this time, and then no reviewer is named.
  expect(clean).not.toHaveProperty('reviewerName')

  const { items, next } = await client.call('reviewExecutions.list', topic)
  // The latest review comes first: the clean one by the author, then the one by the critic with
  // its finding.
  expect([items.map(({ status, findingsCount, reviewerBotId }) => [status, findingsCount, reviewerBotId]), next]).toEqual([[['done', 0, undefined], ['done', 1, reviewerId]], null])
  // A review that has been replaced keeps its findings and can still be read by id.
  expect(await client.call('reviewExecutions.findings', { ...topic, id: items[1]!.id })).toMatchObject({ freshness: 'stale', findings: [{ path: 'a.js' }], truncated: false })
  expect((await client.call('deliveryEvidence.list', topic)).items).toMatchObject([{ kind: 'review', review: { id: items[0]!.id } }, { kind: 'review' }])
  // The id of the Bot isn't that of the conversation, so the review isn't found there.
  await expect(client.call('reviewExecutions.get', { ...topic, conversationId: bot.id, id: items[0]!.id })).rejects.toThrow('unknown_review')
})

test('a Bot whose changes are always reviewed mends what was found, once, in the folder of its topic', async () => {
  const { client, picks } = bot.brain
  await using project = await createDataFolder()
  // Queues the folder that the pick below will give.
  picks.push(project.path)
  const { folder } = await client.call('workplaces.pick', { botId: bot.id })
  await client.call('topics.workplace.set', { botId: bot.id, topicId: topic.conversationId, folderId: folder!.id })
  await client.call('bots.update', { botId: bot.id, autoReview: true })
  // After "Written" the automatic review takes place, and the last two replies answer what it
  // found.
  author = [run('echo 1/0 >> a.js'), 'Written', run('echo 1 > a.js'), 'Mended']
  reviewer = [finding, 'One fault']
  await ask('Write')
  expect(reviewed[0]).toContain(`Main working folder: ${await realpath(project.path)}`)
  // Empty queues show that every scripted step was taken, the mending included.
  expect([author, reviewer]).toEqual([[], []])
  // One review, although mending changed a.js once more: the mended code isn't reviewed again.
  expect((await client.call('reviewExecutions.list', topic)).items).toMatchObject([{ status: 'done', findingsCount: 1, coverage: { capturedFiles: 1, complete: true } }])
})

test('a Bot can have reviewed what its command has just changed', async () => {
  // Change and review share one turn, so the review has to wait until the effect of the command is
  // recorded.
  author = [load, run('echo 1/0 > a.js'), start, 'One fault']
  await ask('Write and review')
  expect(reviewed[0]).toContain('+1/0')
})

test('a reviewer reads new files, and nothing that links and other repositories lead to', async () => {
  await using elsewhere = await createDataFolder()
  await writeFile(join(elsewhere.path, 'key'), 'Nobody reads this')
  // Makes a repository with one empty commit, so that HEAD exists, another repository inside it, a
  // link to a folder, a link to a file, and a new file.
  author = [
    run(`git init -q && git -c user.name=B -c user.email=b@example.com commit -q --allow-empty -m first && git init -q other && ln -s ${elsewhere.path} folder && ln -s ${elsewhere.path}/key key && echo 1/0 > a.js`),
    load, { tool: 'review_start', input: { scope: 'uncommitted' } }, 'Clean',
  ]
  await ask('Write and review')
  expect(reviewed[0]).toContain('+1/0')
  expect(reviewed[0]).not.toContain('Nobody reads this')
  // The three are a.js and the two links, which git lists as entries of their own. The inner
  // repository isn't counted.
  expect((await bot.brain.client.call('reviewExecutions.list', topic)).items).toMatchObject([{ status: 'done', coverage: { capturedFiles: 3, complete: true } }])
})

test('a Bot points to its own commands only, and says what it could not check', async () => {
  const { client } = bot.brain
  let offered = ''
  const cite = (input: object) => ({ tool: 'delivery_evidence', input })
  // Functions, so that the id is searched for when its turn comes, after the tool has listed the
  // commands on offer. The last reply cites an id that belongs to no command.
  const replies = [() => load, () => run('exit 3'), () => cite({}), () => cite({ toolRecordIds: [/- ([\da-f-]{36}):/.exec(offered)?.[1]], unverified: ['It looks right'] }), () => cite({ toolRecordIds: [bot.id] })]
  bot.server.answer = (request) => {
    // The last message of a request holds the result of the tool call before it.
    offered = String(request.messages.at(-1)?.content)
    return [replies.shift()?.() ?? 'Done']
  }
  await ask('Show it')
  // This is the answer to the last citation, the one with the foreign id.
  expect(offered).toContain('no finished commands')
  const { items } = await client.call('deliveryEvidence.list', topic)
  // One command and one unverified remark. The empty citation and the one with the foreign id left
  // nothing behind.
  expect(items).toHaveLength(2)
  expect(items).toEqual(expect.arrayContaining([
    expect.objectContaining({ kind: 'command', exitCode: 3, toolStatus: 'error', logAvailable: true }),
    expect.objectContaining({ kind: 'unverified', label: 'It looks right', source: 'agent' }),
  ]))
  expect(await client.call('deliveryEvidence.get', { ...topic, id: items[0]!.id })).toEqual(items[0])
})
