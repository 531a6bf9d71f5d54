/*
 * Plays tool calls through the whole way from the model's request over the card to what happens on
 * disk. Each test gets a fresh Bot with the tools below, which name what they want in their policy
 * and, where they write, send, visit or run, ask their leave first. The helper call scripts the
 * model, answers the card and returns both reply and card; no card means that the call was decided
 * without the person. Only the list of posted texts lives on from test to test.
 */
import { cp, mkdir, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as z from 'zod'

import type { Approval } from '#contract/approvals/approval.ts'
import type { ApprovalAnswer } from '#contract/approvals/methods.ts'
import type { Message } from '#contract/chat/message.ts'
import { userText } from '#platform/models/message.ts'
import { spawn } from '#platform/sandbox/sandbox.ts'

import { lastText } from '../../../../test/modelServer.ts'
import { type Brain, defineService } from '../../brain.ts'
import { beginReply } from '../../engine/chatOutlet.ts'
import { runs } from '../../engine/runs.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'
import { startTestBrain } from '../../testBrain.ts'
import { defineTool } from '../../tools/tool.ts'
import { CARD_MS } from './rules.ts'

/**
 * Shared by the tools post and use and by the expectations, so that a scope can be compared with
 * the connection it was given for.
 */
const connectorId = crypto.randomUUID()
/**
 * Never emptied. The test about sending counts its entries from the start, so no test before it
 * may post anything.
 */
const posted: string[] = []

const tools = {
  note: defineTool({
    schema: z.strictObject({ path: z.string(), text: z.string() }), description: 'Writes a note', attributes: { readOnly: false },
    policy: { category: 'write_file', operation: 'write', wants: ({ path }) => ({ writes: [path] }) },
  }, () => async ({ path, text }, { leave }) => {
    // The leave resolves the path and its links once more and throws if the result is not what was
    // judged. Writing to the plain path would skip that.
    await writeFile(await leave.path(path), text)
    return 'written'
  }),
  post: defineTool({
    schema: z.strictObject({ to: z.string(), text: z.string() }), description: 'Posts a text', attributes: { readOnly: false },
    policy: {
      category: 'send_out', operation: 'send',
      wants: ({ to, text }) => ({
        send: { connectorId, tool: 'post', definitionDigest: 'a'.repeat(64), revision: 1, catalogVersion: 1, identity: 'bot', target: to, args: { to, text }, content: text, contentField: 'text' },
      }),
    },
  }, () => async ({ to }, { leave }) => leave.send(async (content) => {
    // Thrown before the text is noted, so posted does not show it, while the sender cannot know
    // whether it went out.
    if (content === 'lost') throw new Error('Connection lost')
    posted.push(`${to}: ${content}`)
    return 'posted'
  })),
  use: defineTool({
    schema: z.strictObject({ tool: z.string() }), description: 'Uses a connection', attributes: { readOnly: false },
    policy: { category: 'connector', operation: 'call', wants: ({ tool }) => ({ connection: { connectorId, tool, definitionDigest: 'a'.repeat(64), revision: 3 } }) },
  }, () => async () => 'used'),
  fetch: defineTool({
    schema: z.strictObject({ url: z.string() }), description: 'Reads a page', attributes: { readOnly: true },
    policy: { category: 'web', operation: 'read', wants: ({ url }) => ({ urls: [url] }) },
  }, () => async ({ url }, { leave }) => {
    // Throws unless the address belongs to a judged site or would be allowed by itself. No page is
    // loaded.
    await leave.web.mayVisit?.(new URL(url))
    return 'read'
  }),
  look: defineTool({
    schema: z.strictObject({ query: z.string() }), description: 'Searches', attributes: { readOnly: true },
    policy: { category: 'web', operation: 'read', wants: ({ query }) => ({ search: { query, urls: ['https://a.example/', 'https://b.example/'] } }) },
  }, () => async (_, { leave }) => {
    // Visits the second of the two addresses, which shows that the leave covers more than the
    // first.
    await leave.web.mayVisit?.(new URL('https://b.example/'))
    return 'found'
  }),
  shell: defineTool({
    schema: z.strictObject({ line: z.string() }), description: 'Runs a command', attributes: { readOnly: false },
    policy: { category: 'run_command', operation: 'run', wants: ({ line }) => ({ command: { line } }) },
  }, () => async ({ line }, { leave, signal }) => {
    // There are no rules when the command would run outside the sandbox. The line is then not run
    // at all, so these tests never start one unconfined.
    const { rules } = await leave.command()
    if (!rules) return 'without a sandbox'
    return (await (await spawn(line, { ...rules, signal })).ended).output
  }),
}

let bot: TestBot
let brain: Brain
let home: string
beforeEach(async () => {
  // The service offers nothing. It is there to catch the Brain as it starts, which the routine
  // test needs to reach the store and the runs.
  bot = await startTestBot({ tools: { tests: tools }, services: { ztest: defineService((given) => ((brain = given), {})) } })
  // The folder that relative paths of the Bot start from. Tests put files and links there before a
  // tool runs, so it has to exist.
  home = join(bot.dataDir, 'bots', bot.id, 'home')
  await mkdir(home, { recursive: true })
})
afterEach(() => bot[Symbol.asyncDispose]())

/**
 * A file that cannot be read gives undefined, while an empty one gives an empty text, so the two
 * stay apart in expectations.
 */
const read = (name: string): Promise<string | undefined> => readFile(join(home, name), 'utf8').catch(() => undefined)

/**
 * With none the helper leaves the card alone, for tests that settle it in another way or let it
 * wait.
 */
type Answer = Partial<ApprovalAnswer> | 'none'

/**
 * The text is the path itself, so after writing a the file a holds "a".
 */
const write = (path: string, answer?: Answering) => call('note', { path, text: path }, answer)

type Answering = (card: Approval) => Answer | Promise<Answer>

/** The model calls a tool and repeats what came of it; a card is allowed unless `answer` says otherwise. */
async function call(tool: string, input: unknown, answer: Answering = () => ({})): Promise<{ reply: Message; card: Approval | undefined }> {
  // A tool result as the last message is repeated as text; anything else leads to the tool call.
  // One run therefore makes one call and then ends.
  bot.server.answer = (request) => (request.messages.at(-1)?.role === 'tool' ? [lastText(request)] : [{ tool, input }])
  let card: Approval | undefined
  const { client } = bot.brain
  // Listens before the Bot is asked, so that no card is missed. The card is kept before the answer
  // is awaited, and is returned even if nobody resolves it.
  const stop = client.on('approval.requested', async (asked) => {
    card = asked
    const given = await answer(asked)
    // What the test gives comes last and wins: { remember: true } is still an allow, { decision:
    // 'deny' } is not.
    if (given !== 'none') await client.call('approvals.resolve', { id: asked.id, decision: 'allow', remember: false, ...given })
  })
  const reply = await bot.ask('Write')
  // Without this the listener of an earlier call would answer the cards of the next one, too.
  stop()
  return { reply, card }
}

test('nothing is written before the person allows it, and what they deny never is', async () => {
  // The answer runs while the card is open, so the check inside it shows that the tool has not
  // written ahead of the decision.
  const denied = await write('a', async () => {
    expect(await read('a')).toBeUndefined()
    return { decision: 'deny' }
  })
  expect(denied.reply).toMatchObject({ content: expect.stringContaining('did not allow this'), tools: [{ status: 'blocked', approval: { status: 'denied' } }] })
  expect(await read('a')).toBeUndefined()
  const allowed = await write('a')
  // The card names one file, but what could be remembered is the whole workplace.
  expect(allowed.card).toMatchObject({ category: 'write_file', facts: [{ kind: 'write', value: join(home, 'a') }], grantScope: { kind: 'workplace', root: home } })
  expect(allowed.reply).toMatchObject({ content: 'written', tools: [{ status: 'done', approval: { status: 'allowed' } }] })
  expect(await read('a')).toBe('a')
})

test('what is allowed for good holds for just what it says, and until it is taken back', async () => {
  const { client } = bot.brain
  const { card } = await write('a', () => ({ remember: true }))
  // Another file than the one that was asked about: the grant covers the folder, so no card comes.
  expect((await write('b')).card).toBeUndefined()
  // Beside the data folder and so outside the workplace. It is denied, which also keeps the test
  // from leaving a file there.
  const elsewhere = await write(join(bot.dataDir, '..', `${bot.id}.txt`), () => ({ decision: 'deny' }))
  expect(elsewhere.card).toMatchObject({ canRemember: false, facts: [{ kind: 'write' }, { kind: 'warning', value: 'outside_workplace_write' }] })
  await expect(client.call('approvals.resolve', { id: card?.id ?? '', decision: 'allow', remember: false })).rejects.toThrow('approval_resolved')

  const [grant] = await client.call('grants.list', { botId: bot.id })
  expect(grant).toMatchObject({ category: 'write_file', scope: { kind: 'workplace', root: home } })
  await client.call('grants.revoke', { id: grant?.id ?? '' })
  expect(await client.call('grants.list', {})).toEqual([])
  // The same kind of write as b above, which needed no card. Only the revoked grant makes the
  // difference.
  expect((await write('c')).card).toBeDefined()
})

test('what was judged is what runs: a link that changes while the person thinks leads to nothing', async () => {
  await mkdir(join(home, 'one'))
  await mkdir(join(home, 'two'))
  await symlink('one', join(home, 'link'))
  // The link is swapped while the card is open. What was judged is one/a, but when the tool asks
  // its leave the same path leads to two/a, which matches nothing allowed.
  const { reply } = await write('link/a', async () => {
    await rm(join(home, 'link'))
    await symlink('two', join(home, 'link'))
    return {}
  })
  expect(reply.content).toContain('had changed before it was allowed')
  expect([await read('one/a'), await read('two/a')]).toEqual([undefined, undefined])
  // Three steps up from home lie the Bot's folder, bots and then the data folder, so this is a
  // file right in the data folder.
  expect((await write('../../../secret')).reply).toMatchObject({ content: expect.stringContaining('closed to Bots'), tools: [{ denialReason: 'protected_path' }] })
})

test('stopping a run closes its card, and a conversation can do without cards', async () => {
  const { client } = bot.brain
  const ended = new Promise((resolve) => client.on('approval.resolved', resolve))
  // Not awaited: the card is open at this moment, and aborting its run is what has to close it.
  const stop = client.on('approval.requested', ({ runId }) => void client.call('chat.abort', { runId }))
  // Set by hand, because the helper would answer the card.
  bot.server.answer = () => [{ tool: 'note', input: { path: 'a', text: '' } }]
  const { conversationId } = await bot.ask('Write')
  expect(await ended).toMatchObject({ status: 'cancelled' })
  // Otherwise the runs that follow would be aborted at their cards as well.
  stop()
  // Turning it on also answers what waits.
  const { reply } = await write('b', async (): Promise<Answer> => {
    // The card itself gets no answer, so the text can only be written if turning this on settles
    // what waits.
    await client.call('conversations.yolo.set', { conversationId, enabled: true })
    return 'none'
  })
  expect(reply).toMatchObject({ content: 'written', tools: [{ yolo: { risk: 'normal' } }] })
  expect((await write('c')).card).toBeUndefined()

  // Left on, it would let the next write pass without a card, and there would be nothing for the
  // changed level to deny.
  await client.call('conversations.yolo.set', { conversationId, enabled: false })
  const forbidden = await write('d', async (): Promise<Answer> => {
    await client.call('permissions.set', { levels: { write_file: 'never' } })
    return 'none'
  })
  expect(forbidden.reply.tools).toMatchObject([{ status: 'blocked', approval: { status: 'auto_denied' } }])
})

test('a card outlives the program, and the Bot goes on once it is answered', async () => {
  const copy = `${bot.dataDir}-copy`
  const asked = new Promise<Approval>((resolve) => bot.brain.client.on('approval.requested', resolve))
  bot.server.answer = () => [{ tool: 'note', input: { path: 'a', text: 'a' } }]
  const reply = bot.ask('Write')
  // The run now waits for its card, which is why the reply is not awaited.
  const { id } = await asked
  // What is on the disk when the program is killed.
  await cp(bot.dataDir, copy, { recursive: true })
  await bot.brain.stop()
  await rm(bot.dataDir, { recursive: true })
  // The copy has to go to the old path, since cards hold absolute paths such as that of the file
  // a.
  await rename(copy, bot.dataDir)
  // The question was cut off by the stop and may fail. Nobody awaits it, so the failure is caught
  // here.
  reply.catch(() => {})

  const next = await startTestBrain(bot.dataDir, { tools: { tests: tools } })
  const { client } = next
  try {
    expect(await client.call('approvals.pending', { botId: bot.id })).toMatchObject([{ id, status: 'pending' }])
    // Set before the card is answered, because the Bot turns to the model again as soon as it goes
    // on.
    bot.server.answer = (request) => (request.messages.at(-1)?.role === 'tool' ? ['Done'] : [{ tool: 'note', input: { path: 'a', text: 'a' } }])
    const done = new Promise((resolve) => client.on('chat.done', resolve))
    expect(await client.call('approvals.resolve', { id, decision: 'allow', remember: false })).toEqual({ ok: true })
    await done
    expect(await read('a')).toBe('a')
    // The empty text is the reply that stopped at the tool call. What follows is a reply of its
    // own, and the question is not repeated.
    expect((await client.call('chat.history', { botId: bot.id })).map(({ content }) => content)).toEqual(['Write', '', 'Done'])
    expect(await client.call('approvals.pending', {})).toEqual([])
  } finally {
    // A second Brain on the same folder, so it has to stop even if an expectation fails.
    await next.stop()
  }
})

test('a command gets the folders that it was allowed, and no others', async () => {
  await writeFile(join(home, 'a'), 'mine')
  // The folder for ls is put together only when the line runs: three steps up, the data folder.
  const { reply, card } = await call('shell', { line: 'cat a; echo new > b; ls "$(printf ../../..)"' })
  expect(card).toMatchObject({ category: 'run_command', isolation: { available: true } })
  // The file has no line break at its end, so bots may follow directly. It has to be the first
  // name that the listing shows.
  expect(reply.content).toMatch(/^mine\s*bots\s/)
  expect(await read('b')).toBe('new\n')
  expect((await call('shell', { line: 'cat a' })).card).toBeUndefined()
  // Reading alone is enough to be blocked here, without the person being asked.
  expect((await call('shell', { line: `cat ${bot.dataDir}/veskbot.db` })).reply.tools).toMatchObject([{ status: 'blocked', denialReason: 'protected_path' }])
})

test('a run does not wait for ever: it ends, and goes on once its card is answered', async () => {
  const { client } = bot.brain
  // Only these timers are faked, and they go on with real time, so that waiting elsewhere does not
  // hang while the test jumps ahead.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true })
  try {
    const { reply, card } = await write('a', () => {
      // Jumps by the full time of a card while it is open, so that the run pauses instead of
      // waiting.
      vi.advanceTimersByTime(CARD_MS)
      return 'none'
    })
    expect(reply).toMatchObject({ usage: { stopReason: 'approval_paused' } })
    const answer = { id: card?.id ?? '', decision: 'allow' as const, remember: false }
    // A paused card takes a plain answer only. The refused one does not use it up, as the next
    // call shows.
    await expect(client.call('approvals.resolve', { ...answer, remember: true })).rejects.toThrow('approval_answer_not_offered')
    const done = new Promise((resolve) => client.on('chat.done', resolve))
    await client.call('approvals.resolve', answer)
    await done
    expect(await read('a')).toBe('a')

    const late = await write('b', () => {
      vi.advanceTimersByTime(CARD_MS)
      return 'none'
    })
    // The new question must not call the tool again, or a second card would blur which of them was
    // overtaken.
    bot.server.answer = () => ['Never mind']
    await bot.ask('Leave it')
    // Answering is no error, but the conversation has moved on, so the answer has no effect and b
    // is never written.
    expect(await client.call('approvals.resolve', { ...answer, id: late.card?.id ?? '' })).toEqual({ ok: true, superseded: true })
    expect(await read('b')).toBeUndefined()
  } finally {
    vi.useRealTimers()
  }
})

test('a site that is out of reach is told of, and once it is allowed the Bot tries again', async () => {
  const { client } = bot.brain
  // With no domain listed and not all allowed, any public site is out of reach, and the call is
  // denied without a card.
  await client.call('permissions.set', { botId: bot.id, network: { allowAll: false, domains: [] } })
  const told = new Promise((resolve) => client.on('chat.notice', resolve))
  const { reply } = await call('fetch', { url: 'https://news.example/a' })
  expect(reply.content).toContain('not among those that Bots may reach')
  const notice = { kind: 'agent_warning', runId: reply.runId, sandbox: { target: 'news.example', website: { domain: 'news.example' } } }
  expect(await told).toMatchObject(notice)
  // The notice is also stored, and its id is what the request below refers to.
  const [stored] = await client.call('chat.notices', { conversationId: reply.conversationId })
  expect(stored).toMatchObject(notice)

  const request = { noticeId: stored?.id ?? '', retry: true as const }
  // A wrong scope is refused without using up the notice: the same request with the right scope
  // succeeds below.
  await expect(client.call('permissions.allowBlockedWebsite', { ...request, scope: 'group' })).rejects.toThrow('website_permission_scope_changed')
  bot.server.answer = (sent) => (sent.messages.at(-1)?.role === 'tool' ? ['Read it'] : [{ tool: 'fetch', input: { url: 'https://news.example/a' } }])
  const done = new Promise((resolve) => client.on('chat.done', resolve))
  expect(await client.call('permissions.allowBlockedWebsite', { ...request, scope: 'bot' })).toMatchObject({ retryStarted: true, effective: { network: { domains: ['news.example'] } } })
  await done
  expect((await client.call('chat.history', { botId: bot.id })).at(-1)).toMatchObject({ content: 'Read it', tools: [{ tool: 'fetch', status: 'done' }] })
  // One notice starts one retry, even though the site is allowed by now.
  await expect(client.call('permissions.allowBlockedWebsite', { ...request, scope: 'bot' })).rejects.toThrow('website_retry_expired')
  // Another page of the same site: what was allowed is the domain, not the address.
  expect((await call('fetch', { url: 'https://news.example/b' })).card).toBeUndefined()
})

test('what a Bot sends goes out once, as the person left it', async () => {
  const { client } = bot.brain
  // A draft is decided through its own methods, so the helper is told to leave the card alone.
  const post = (text: string, decide: (approvalId: string) => Promise<unknown>) => call('post', { to: 'team', text }, async (card): Promise<Answer> => {
    await decide(card.id)
    return 'none'
  })
  const sent = await post('hello', async (approvalId) => {
    // The usual way to answer knows nothing of drafts, so a message cannot go out past the draft's
    // own methods.
    await expect(client.call('approvals.resolve', { id: approvalId, decision: 'allow', remember: false })).rejects.toThrow('unknown_approval')
    expect(await client.call('drafts.list', {})).toMatchObject([{ approvalId, status: 'pending', draft: { target: 'team', editable: true } }])
    // The person changes the text from "hello" to "Hello!" and lets the target have later messages
    // without a draft.
    expect(await client.call('drafts.resolve', { approvalId, action: 'send', content: 'Hello!', rememberTarget: true })).toEqual({ ok: true, status: 'sent' })
    await expect(client.call('drafts.resolve', { approvalId, action: 'send' })).rejects.toThrow('draft_already_resolved')
  })
  expect(sent.reply.content).toBe('posted')
  // The empty decision would leave a card waiting. The reply comes because the remembered target
  // needs none.
  expect((await post('again', async () => {})).card).toBeUndefined()
  expect(posted).toEqual(['team: Hello!', 'team: again'])

  // Takes the remembered target back, so that the posts below are asked about again.
  for (const { id } of await client.call('grants.list', {})) await client.call('grants.revoke', { id })
  const discarded = await post('no', (approvalId) => client.call('drafts.resolve', { approvalId, action: 'discard' }))
  expect(discarded.reply.content).toContain('did not allow this')
  // The tool failed in the middle of sending, so the outcome is reported as uncertain and its
  // status stays unknown rather than failed.
  const lost = await post('lost', (approvalId) => expect(client.call('drafts.resolve', { approvalId, action: 'send' })).rejects.toThrow('draft_execution_uncertain'))
  const statusOf = ({ card, reply }: typeof lost) => client.call('drafts.status', { approvalId: card?.id ?? '', conversationId: reply.conversationId })
  expect(await statusOf(lost)).toEqual({ status: 'unknown' })
  expect(posted).toHaveLength(2)

  // Of those who decide at once one counts, and a Bot that is stopped in that moment sends nothing.
  await post('one', async (approvalId) => {
    // All three are started before any is awaited. The first wins, so "one" goes out unchanged and
    // neither "two" nor the discard counts.
    const decisions = await Promise.allSettled([{ action: 'send' as const }, { action: 'send' as const, content: 'two' }, { action: 'discard' as const }].map((each) => client.call('drafts.resolve', { approvalId, ...each })))
    expect(decisions.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'rejected'])
  })
  expect(posted.slice(2)).toEqual(['team: one'])
  const stopped = await call('post', { to: 'team', text: 'three' }, async ({ id, runId }): Promise<Answer> => {
    // The expectation is attached before the abort is sent, so that the rejection finds a handler
    // whenever it comes.
    const sent = expect(client.call('drafts.resolve', { approvalId: id, action: 'send' })).rejects.toThrow('draft_execution_failed')
    await Promise.all([sent, client.call('chat.abort', { runId })])
    return 'none'
  })
  // Polled, since the status may settle a little after the reply has ended.
  await expect.poll(() => statusOf(stopped)).toEqual({ status: 'failed' })
  expect(posted).toHaveLength(3)
})

test('a connection is agreed to at its first use: for this once, for the Bot or for all', async () => {
  const use = (connectorConsent: ApprovalAnswer['connectorConsent']) => call('use', { tool: 'read' }, () => ({ connectorConsent }))
  expect((await use('once')).card).toMatchObject({ category: 'connector', connectorConsent: { connectorId, revision: 3 }, grantScope: { kind: 'connector', connectorId } })
  // That a card comes again shows that the answer once was not kept.
  expect((await use('bot')).card).toBeDefined()
  // The answer given here is not used: without a card nobody is asked, and the consent for the Bot
  // holds.
  expect(await use('once')).toMatchObject({ card: undefined, reply: { content: 'used' } })
  const { client } = bot.brain
  const [grant] = await client.call('grants.list', { botId: bot.id })
  expect(grant).toMatchObject({ category: 'connector', scope: { connectorId } })
  await client.call('grants.revoke', { id: grant?.id ?? '' })
  // Revoking brings the card back, this time to be answered for all.
  expect((await use('all')).card).toBeDefined()
  expect((await use('once')).card).toBeUndefined()
})

test('the person is asked once whether searches may go to public services, and reads what is searched for', async () => {
  const { client } = bot.brain
  expect((await call('look', { query: 'tide' }, () => ({ decision: 'deny' }))).card).toMatchObject({ searchDisclosure: { provider: 'keyless', querySummary: 'tide' }, canRemember: false })
  // A denial is not stored as a choice, so the next search asks again.
  expect(await client.call('search.getConfig')).toBeNull()
  // The empty object matches whatever card there is; it only demands that one came.
  expect(await call('look', { query: 'tide' })).toMatchObject({ card: {}, reply: { content: 'found' } })
  // A different query without a card: the consent is for the service, not for the words.
  expect(await call('look', { query: 'ebb' })).toMatchObject({ card: undefined, reply: { content: 'found' } })
  await client.call('search.removeConfig')
  expect((await call('look', { query: 'ebb' })).card).toBeDefined()
})

test('what a routine is allowed from now on is kept with the routine', async () => {
  const { client } = bot.brain
  const { conversationId: topicId = '' } = await client.call('chat.send', { botId: bot.id, text: 'Hello' })
  // The first run has to be over before the model is told to call the tool, or it would ask for a
  // card itself.
  await bot.brain.next('chat.done')
  bot.server.answer = (request) => (request.messages.at(-1)?.role === 'tool' ? [lastText(request)] : [{ tool: 'note', input: { path: 'a', text: 'a' } }])
  // Agrees to preauthorize wherever the card offers it, and never by a lasting grant.
  client.on('approval.requested', ({ id, canPreauthorize = false }) => void client.call('approvals.resolve', { id, decision: 'allow', remember: false, preauthorize: canPreauthorize }))
  const kept: unknown[] = []
  const record = brain.store.bots.get(bot.id)
  if (!record) throw new Error('There is no Bot')
  // Started directly with nothing preauthorized, so a card has to come. What is agreed to is
  // collected in kept instead of being stored.
  const { ended } = runs(brain).start({
    kind: 'routine', bot: record, topicId, messageId: crypto.randomUUID(), input: [{ message: userText('Write') }], outlet: (run) => beginReply(brain, run),
    routine: { runId: crypto.randomUUID(), source: 'routine', preauthorized: [], preauthorize: (operation) => kept.push(operation) },
  })
  expect(await ended).toMatchObject({ status: 'done', text: 'written' })
  // The same scope that a lasting grant for this write would have: the whole workplace, not just
  // the file.
  expect(kept).toEqual([{ category: 'write_file', scope: { kind: 'workplace', root: home } }])
})
