/*
 * Checks where `promptOf` puts the pictures of tools for an API whose tool messages hold only
 * text. Two tool answers in a row must be followed by one user message with all three pictures in
 * order.
 */
import { expect, test } from 'vitest'

import type { ModelMessage } from './message.ts'
import { promptOf } from './prompt.ts'

const call = (id: string): ModelMessage => ({ role: 'assistant', content: [{ type: 'toolCall', id, name: 'read_file', input: {} }] })
const found = (callId: string, ...data: string[]): ModelMessage => ({
  role: 'tool', callId, name: 'read_file', isError: false, content: data.map((each) => ({ type: 'image', mediaType: 'image/png', data: each })),
})

test('where tools answer with text alone, their pictures come right after them, and stay there', () => {
  const at = { api: 'openai-completions', baseUrl: 'https://example.com/v1' } as const
  const messages = [call('a'), found('a', 'one'), found('b', 'two', 'three')]
  const prompt = promptOf(messages, at)
  expect(prompt.map(({ role }) => role)).toEqual(['assistant', 'tool', 'tool', 'user'])
  expect(JSON.stringify(prompt.slice(0, 3))).not.toMatch(/one|two|three/)
  expect(prompt[3]?.content).toMatchObject([{ type: 'text' }, ...['one', 'two', 'three'].map((data) => ({ type: 'file', mediaType: 'image/png', data }))])
  // A call added at the end must leave the four messages before it as they were, the one with the
  // pictures included.
  expect(promptOf([...messages, call('c')], at).slice(0, 4)).toEqual(prompt)
})
