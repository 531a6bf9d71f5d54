/*
 * Checks which messages a compaction replaces, what the model is sent to summarize, and what
 * context remains. The first test gets its summaries through a model server; the others only plan
 * or build contexts. Token figures below follow `messageTokens`: 4 per message, plus bytes / 3.2
 * rounded up for each part.
 */
import { expect, test } from 'vitest'

import { startModelServer, testModel, lastText } from '../../test/modelServer.ts'
import { userText, type ModelMessage } from '../models/message.ts'
import { planCompaction, summarize } from './compaction.ts'
import { contextOf } from './context.ts'
import { Session } from './session.ts'

const reply = (text: string): ModelMessage => ({ role: 'assistant', content: [{ type: 'text', text }] })

function sessionOf(...messages: ModelMessage[]): Session {
  const session = new Session()
  for (const message of messages) session.append({ type: 'message', message })
  return session
}
const read = (session: Session): string[] =>
  contextOf(session.entries).map(({ message }) => (message.role === 'system' ? message.text : message.content.map((part) => ('text' in part ? part.text : part.type)).join()))

test('a summary takes the place of all but the last whole turns, again and again', async () => {
  await using server = await startModelServer()
  const model = { provider: { api: 'openai-completions', baseUrl: server.baseUrl } as const, id: testModel, contextWindow: 8000, readsImages: false }
  const session = sessionOf(
    userText('first '.repeat(100)), reply('one'),
    userText('second'), { role: 'assistant', content: [{ type: 'toolCall', id: 'a', name: 'look', input: {} }] },
    { role: 'tool', callId: 'a', name: 'look', content: [{ type: 'text', text: 'seen' }], isError: false }, reply('two'),
  )
  const compact = async (summary: string): Promise<void> => {
    server.answer = () => [summary]
    // At first the turn from `second` on costs 5 + 6 + 5 + 6 = 22 tokens. `one` would fit too,
    // with 27, but the cut falls on a request where one is in reach.
    const plan = planCompaction(session.entries, 60)
    if (!plan) throw new Error('Nothing to compact')
    session.append(await summarize(plan, model, { instructions: 'Summarize', header: 'So far:', openRequest: 'Open:' }, new AbortController().signal))
  }
  // 15,000 characters count as 4,688 tokens, over half the trigger of 6,400. It throws before the
  // append, so the next call plans the same cut.
  await expect(compact('Long '.repeat(3000))).rejects.toThrow('too long')
  await compact('Short')
  expect(lastText(server.requests[0]!)).toMatch(/^Person: first .*\n\nAssistant: one$/s)
  expect(read(session)).toEqual([expect.stringContaining('Short'), 'second', 'toolCall', 'seen', 'two'])
  // Only the earlier summary lies before the cut, and that alone is not worth another one.
  expect(planCompaction(session.entries, 60)).toBeUndefined()

  session.append({ type: 'message', message: userText('third '.repeat(100)) })
  session.append({ type: 'message', message: reply('three') })
  session.append({ type: 'message', message: userText('fourth') })
  // `fourth` and `three` take 12 tokens, `third` another 192, so the cut lands on `fourth` and the
  // old summary goes into the new transcript.
  await compact('Shorter')
  expect(lastText(server.requests.at(-1)!)).toContain('Short\n')
  expect(read(session)).toEqual([expect.stringContaining('Shorter'), 'fourth'])
})

test('in the middle of a long task only its latest steps stay, and what was asked for is not lost', () => {
  const step = (id: string): ModelMessage[] => [
    { role: 'assistant', content: [{ type: 'toolCall', id, name: 'look', input: {} }] },
    { role: 'tool', callId: id, name: 'look', content: [{ type: 'text', text: `${id} `.repeat(60) }], isError: false },
  ]
  const session = sessionOf(userText('Find the tide'), ...step('a'), ...step('b'), ...step('c'))
  // A step costs 5 + 42 = 47 tokens: two make 94 and a third passes 100. With no request in reach,
  // the cut falls on the call of step b.
  const plan = planCompaction(session.entries, 100)
  expect(plan).toMatchObject({ openRequest: 'Find the tide', firstKeptId: session.entries.at(-4)?.id })
  // The last result alone costs 42, so nothing is kept and there is no id to begin at.
  expect(planCompaction(session.entries, 10)).toMatchObject({ openRequest: 'Find the tide', firstKeptId: null })

  session.append({ type: 'compaction', summary: 'They look for it', firstKeptId: plan?.firstKeptId ?? null, openRequest: plan?.openRequest })
  for (const message of [...step('d'), ...step('e')]) session.append({ type: 'message', message })
  // The request itself has left the context, so its text comes from the `openRequest` of the
  // compaction entry.
  expect(planCompaction(session.entries, 100)).toMatchObject({ openRequest: 'Find the tide' })
})

test('a call that was cut off is answered, so that the conversation can go on', () => {
  const session = sessionOf(userText('Go'), { role: 'assistant', content: [{ type: 'toolCall', id: 'a', name: 'send', input: {} }] }, userText('And?'))
  // The made-up result must stand before the next user message, not at the end.
  expect(contextOf(session.entries).map(({ message }) => message.role)).toEqual(['user', 'assistant', 'tool', 'user'])
})
