/*
 * Checks that encoded memories decode to the same entries, and that altered files are refused.
 */
import { expect, test } from 'vitest'

import { decodeMemories, encodeMemories } from './memoryFile.ts'

/**
 * The first text contains a fence of its own, which would end the block early if its backticks
 * were written as they are.
 */
const entries = [{ text: 'Ends a block:\n```\nand goes on', category: null }, { text: '喜欢茶', category: 'about_you' as const }]

test('memories survive their file, also with other line ends', () => {
  const text = encodeMemories(entries)
  // Three parts mean exactly two fences, the opening and the closing one.
  expect(text.split('```')).toHaveLength(3)
  expect(decodeMemories(text)).toEqual(entries)
  expect(decodeMemories(text.replaceAll('\n', '\r\n'))).toEqual(entries)
})

test.each([
  ['text after the block', (text: string) => `${text}More`],
  ['no empty line after the heading', (text: string) => text.replace('\n\n', '\n')],
  ['another version', (text: string) => text.replace('"version": 1', '"version": 2')],
  ['more than fits', (text: string) => text.replace('and goes on', 'x'.repeat(1_100_000))],
])('a file with %s is refused', (_what, change) => {
  expect(() => decodeMemories(change(encodeMemories(entries)))).toThrow()
})
