/*
 * Runs whole agent runs against a local model server that the tests share. A test sets
 * `server.answer` to script the replies, starts a run through `run`, and then looks at the
 * requests that the server got, at the session, or at what handlers recorded. The list of requests
 * grows from test to test, so the tests read its last one or count from where they began. The
 * answer also stays until it is set anew, which is why each test sets its own before it runs
 * anything.
 */
import { appendFile, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'

import { lastText, startModelServer, testModel, type ModelServer, type Reply } from '../../test/modelServer.ts'
import { sleep } from '../base/wait.ts'
import { userText } from '../models/message.ts'
import { ExtensionHost, type AgentTool, type Extension } from './extension.ts'
import { runAgent, type AgentRun } from './run.ts'
import { openSession, Session } from './session.ts'

let server: ModelServer
let folder: string
beforeAll(async () => {
  server = await startModelServer()
  folder = await mkdtemp(join(tmpdir(), 'agent-'))
})
afterAll(async () => {
  await server[Symbol.asyncDispose]()
  await rm(folder, { recursive: true })
})

/**
 * A function and not a constant, as the server's address is known only after `beforeAll`. Each
 * call makes a new session, host and signal, so runs share nothing unless a test passes it in.
 */
const run = (change: Partial<AgentRun> = {}) =>
  runAgent({
    session: new Session(),
    extensions: new ExtensionHost(),
    model: { provider: { api: 'openai-completions', baseUrl: server.baseUrl }, id: testModel, contextWindow: 100_000, readsImages: false },
    sections: new Map([['persona', 'You are kind.']]),
    input: [{ message: userText('Hello') }],
    signal: new AbortController().signal,
    onPiece: () => {},
    ...change,
  })

/**
 * Role and content of each message in the last request, which shows the whole conversation as the
 * model was last told it.
 */
const said = (): unknown[] => server.requests.at(-1)?.messages.map(({ role, content }) => [role, content]) ?? []

test('a session goes on from its file, also when a crash cut its last line', async () => {
  server.answer = () => ['Hi']
  const file = join(folder, 'sessions', 'one.jsonl')
  const session = await openSession(file)
  await run({ session })
  await session.flush()
  // The cut line has no line break at its end, so the next record must not simply be joined to it.
  await appendFile(file, '{"type":"mess')

  // Twice, because the first round writes after the cut line, and only the second shows that what
  // was written there can be read again.
  for (const text of ['Again', 'And again']) {
    const reopened = await openSession(file)
    await run({ session: reopened, input: [{ message: userText(text) }] })
    await reopened.flush()
  }
  expect(said()).toEqual([
    ['system', 'You are kind.'], ['user', 'Hello'], ['assistant', 'Hi'], ['user', 'Again'], ['assistant', 'Hi'], ['user', 'And again'],
  ])
})

/**
 * The schema asks for a number `n`, which lets a test send input that does not fit, such as 'two'.
 */
const tool = (name: string, execute: AgentTool['execute']): Extension => (api) =>
  api.registerTool({
    name,
    description: name,
    parameters: { type: 'object', properties: { n: { type: 'number' } }, required: ['n'] },
    execute,
  })

test('tools run until the model is done; refused, wrong and failing calls tell the model why', async () => {
  const calls: unknown[] = []
  const extensions = new ExtensionHost([
    tool('double', async ({ input }) => {
      calls.push(input)
      return { content: [{ type: 'text', text: 'fine' }] }
    }),
    tool('forbidden', async () => ({ content: [] })),
    tool('broken', async () => { throw new Error('It broke') }),
    (api) => api.on('tool_call', ({ call }) => (call.name === 'forbidden' ? { refusal: 'Not allowed' } : undefined)),
  ])
  // The first request gets five calls at once; as soon as the last message is a tool's result, the
  // model is done.
  server.answer = ({ messages }) =>
    messages.at(-1)?.role === 'tool'
      ? ['Done']
      : [{ tool: 'double', input: { n: 2 } }, { tool: 'double', input: { n: 'two' } }, { tool: 'forbidden', input: { n: 1 } }, { tool: 'broken', input: { n: 1 } }, { tool: 'unknown', input: {} }]
  await run({ extensions })
  // The call with 'two' was turned down before `execute`, so only one input arrives there.
  expect(calls).toEqual([{ n: 2 }])
  // The first three messages are the system text, the input and the reply with the calls. The five
  // results follow in the order of the calls.
  expect(said().slice(3)).toEqual([
    ['tool', 'fine'],
    ['tool', expect.stringContaining('not valid')],
    ['tool', 'Not allowed'],
    ['tool', 'It broke'],
    ['tool', 'There is no tool named unknown.'],
  ])
})

test('of many calls in one reply some run beside each other, and none after the run was stopped', async () => {
  const stop = new AbortController()
  let [started, running, most] = [0, 0, 0]
  const execute: AgentTool['execute'] = async () => {
    // Counted before the first `await`, so calls that overlap during the sleep are seen together.
    most = Math.max(most, ++running)
    if (++started === 40) stop.abort(new Error('Enough'))
    await sleep(1)
    running--
    return { content: [] }
  }
  const parallel: Extension = (api) =>
    api.registerTool({ name: 'look', description: 'look', parameters: { type: 'object' }, mode: 'parallel', execute })
  server.answer = () => Array.from({ length: 500 }, () => ({ tool: 'look', input: {} }))
  await expect(run({ extensions: new ExtensionHost([parallel]), signal: stop.signal })).rejects.toThrow('Enough')
  expect(most).toBeGreaterThan(1)
  // If all 500 calls began at once, `most` would go far beyond 40. The bound on `started` leaves
  // room for calls that were already on their way when the fortieth stopped the run.
  expect(most).toBeLessThan(40)
  expect(started).toBeLessThan(60)
})

test('a stopped run does not wait for a tool that goes on', async () => {
  const stop = new AbortController()
  const outcomes: string[] = []
  const session = new Session()
  const extensions = new ExtensionHost([
    tool('stubborn', () => {
      stop.abort(new Error('Enough'))
      // This promise never settles, so the test can end only if the run stops waiting for it.
      return new Promise(() => {})
    }),
    (api) => api.on('turn_end', ({ outcome }) => void outcomes.push(outcome)),
  ])
  server.answer = () => [{ tool: 'stubborn', input: { n: 1 } }]
  await expect(run({ session, extensions, signal: stop.signal })).rejects.toThrow('Enough')
  // The call still gets a result, marked as an error, so that the session holds no call without an
  // answer.
  expect(session.entries.at(-1)).toMatchObject({ message: { role: 'tool', isError: true } })
  expect(outcomes).toEqual(['aborted'])
})

test('a session that outgrows its model is compacted between two calls, and after a refusal', async () => {
  const reasons: string[] = []
  const extensions = new ExtensionHost([
    tool('read', async () => ({ content: [{ type: 'text', text: 'word '.repeat(200) }] })),
    (api) => api.on('session_before_compact', ({ reason }) => {
      reasons.push(reason)
      // With null for the first kept entry, nothing but the summary remains of what came before.
      return { compaction: { type: 'compaction', summary: `Summary ${reasons.length}`, firstKeptId: null } }
    }),
  ])
  // The long result of the tool brings on the first compaction, before the second request. The
  // server refuses that request as too long, which brings on another, and the third request gets
  // 'Done'.
  const replies: Reply[] = [[{ tool: 'read', input: { n: 1 } }], { status: 400, message: 'maximum context length' }, ['Done']]
  server.answer = () => replies.shift() ?? []
  const model = { provider: { api: 'openai-completions', baseUrl: server.baseUrl } as const, id: testModel, contextWindow: 350, readsImages: false }
  await run({ extensions, model })
  expect(reasons).toEqual(['threshold', 'overflow'])
  expect(said()).toEqual([['system', 'You are kind.'], ['user', 'Summary 2']])
})

test('extensions change what is kept, load tools on the way and end a run', async () => {
  const before = server.requests.length
  // Filled in by the second extension below, whose `api` the tool of the first one can't reach by
  // itself.
  let loaded = (): void => {}
  const hidden = { name: 'hidden', description: 'Hidden', parameters: { type: 'object' }, execute: async () => ({ content: [] }) }
  const extensions = new ExtensionHost([
    tool('load', async () => {
      loaded()
      return { content: [{ type: 'text', text: 'secret' }] }
    }),
    (api) => {
      api.registerTool({ ...hidden, exposure: 'deferred' })
      // This replaces the active tools: the second request offers 'hidden' and no longer 'load'.
      loaded = () => api.setActiveTools(['hidden'])
      api.on('message_end', ({ message }) =>
        message.role === 'tool' ? { message: { ...message, content: [{ type: 'text', text: 'hushed' }] } } : undefined)
      api.on('turn_end', ({ run: active }) => {
        // The server answers every request with another call, so without this the run would not
        // end. It stops once the second turn is over.
        if (server.requests.length === before + 2) active.abort(new Error('Too often'))
      })
    },
  ])
  const session = new Session()
  server.answer = () => [{ tool: 'load', input: { n: 1 } }]
  await expect(run({ session, extensions })).rejects.toThrow('Too often')
  expect(server.requests.slice(before).map(({ tools }) => tools?.map((offered) => offered.function.name))).toEqual([['load'], ['hidden']])
  expect(said().at(-1)).toEqual(['tool', 'hushed'])
})

test('what a person adds meanwhile is read before the run ends', async () => {
  server.answer = (request) => [`Re: ${lastText(request)}`]
  const additions = [userText('One more thing')]
  const session = new Session()
  // `splice(0)` empties the list as it hands it over. The first time the run asks, it gets the
  // message and takes another turn; the second time it gets nothing and ends.
  const result = await run({ session, takeInput: () => additions.splice(0).map((message) => ({ message })) })
  // The usage is the sum of both turns, and the four entries are two messages of the user with a
  // reply to each.
  expect(result).toMatchObject({ stopReason: 'stop', usage: { input: 24 } })
  expect(session.entries).toHaveLength(4)
})

test('an aborted reply stays in the session as far as it came', async () => {
  server.answer = async function* () {
    yield 'Once upon'
    // The reply hangs after its first piece, so it ends only by the abort that `onPiece` sets off.
    // The run notes the text before it calls `onPiece`, and so has it to keep.
    await new Promise(() => {})
  }
  const session = new Session()
  const stop = new AbortController()
  await expect(run({ session, signal: stop.signal, onPiece: () => stop.abort() })).rejects.toThrow()
  expect(session.entries.at(-1)).toMatchObject({ message: { role: 'assistant', content: [{ text: 'Once upon' }] } })
})

test('a busy server is asked again', async () => {
  let tries = 0
  // The second try comes after the first retry delay, so this test takes at least a second.
  server.answer = () => (tries++ === 0 ? { status: 503, message: 'Later' } : ['Here'])
  await expect(run()).resolves.toMatchObject({ stopReason: 'stop' })
  // A refused key is not among the reasons for a new try, so the failure comes through at once.
  server.answer = () => ({ status: 401, message: 'No' })
  await expect(run()).rejects.toMatchObject({ reason: 'auth_failed' })
})
