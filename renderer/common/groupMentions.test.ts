/*
 * Checks both ways from a text to member ids: resolveGroupMentions reads the text and throws on an
 * unclear name or a pick that is no member, while pickedMentions starts from the chosen members
 * and drops those it cannot place.
 */
import { expect, test } from 'vitest'

import { pickedMentions, resolveGroupMentions } from './groupMentions.ts'

const members = [{ id: 'a', name: 'Ann' }, { id: 'anna', name: 'Anna' }, { id: 'b', name: 'Bo' }, { id: 'b2', name: 'Bo' }, { id: 'x', name: '小明' }]

test.each([
  ['the longest name that fits', '@Anna, and @Ann!', [], ['anna', 'a']],
  ['after Chinese punctuation', '你好，@小明 看看', [], ['x']],
  ['nobody inside a word or before one', 'me@Ann.org @Anne', [], []],
  ['by id before any name', '@b2 (@a)', [], ['b2', 'a']],
  ['once', '@Ann @Ann @a', [], ['a']],
  ['namesakes in the order in which they were picked', '@Bo @Bo', ['b2', 'b'], ['b2', 'b']],
])('a message names %s', (_, text, picked, mentioned) => {
  expect(resolveGroupMentions(members, text, picked)).toEqual(mentioned)
})

test.each([
  ['@Bo', [], 'mention_ambiguous'],
  ['@Bo @Bo', ['b'], 'mention_ambiguous'],
  ['hello', ['gone'], 'mention_not_member'],
])('"%s" with %j picked is refused', (text, picked, reason) => {
  expect(() => resolveGroupMentions(members, text, picked)).toThrow(reason)
})

const [ann, anna, bo, bo2] = members as [(typeof members)[0], (typeof members)[0], (typeof members)[0], (typeof members)[0]]
test.each([
  ['whose name is still there', '请@Anna看看', [anna], ['anna']],
  ['but not one whose name was removed', 'Hello @Anna', [ann, anna], ['anna']],
  ['as often as a name of several is there', '@Bo', [bo2, bo], ['b2']],
  ['who is a member', '@Gone', [{ id: 'gone', name: 'Gone' }], []],
])('of the chosen members a message is for the one %s', (_, text, picks, mentioned) => {
  expect(pickedMentions(members, text, picks)).toEqual(mentioned)
})
