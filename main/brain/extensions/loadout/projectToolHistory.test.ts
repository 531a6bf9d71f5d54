/*
 * Builds short histories of system messages and compares what `projectToolHistory` makes of them.
 * The table looks at the messages themselves, the last test at the order of the tools that
 * `declaredTools` derives from them.
 */
import { expect, test } from 'vitest'

import { declaredTools } from '#platform/models/declaredTools.ts'
import { userText, type ModelTool, type SystemMessage } from '#platform/models/message.ts'

import { projectToolHistory } from './projectToolHistory.ts'

const tool = (name: string, description = ''): ModelTool => ({ name, description, parameters: {} })
/**
 * The rest parameter makes `toolsRemoved` an empty list when no name is given, never undefined, so
 * a projected message whose removals were all dropped equals `told([])`.
 */
const told = (added: ModelTool[], ...removed: string[]): SystemMessage =>
  ({ role: 'system', text: '', toolsAdded: added, toolsRemoved: removed.map((name) => ({ name })) })

/** What stays of a history when only some tools are visible. */
const project = (visible: string[], ...history: SystemMessage[]) =>
  projectToolHistory([userText('Hello'), ...history].map((message) => ({ message })), new Set(visible), ({ name, parameters }) => ({
    name, parameters, description: name === 'discover' ? 'now' : '',
  })).slice(1).map(({ message }) => message)

// Each row holds a title, the visible names, the history and what should be left of it. Messages
// stay in place even when nothing remains in them. In the third row the parameters differ, so
// removal and new declaration both stay; in the fourth both descriptions become `now` before they
// are compared.
test.each<[string, string[], SystemMessage[], SystemMessage[]]>([
  ['a steady tool is declared once and never removed', ['a'], [told([tool('a')]), told([], 'a'), told([tool('a')], 'a'), told([], 'a')], [told([tool('a')]), told([]), told([]), told([])]],
  ['a tool that is hidden now was never there', ['a'], [told([tool('b'), tool('a')]), told([], 'b')], [told([tool('a')]), told([])]],
  ['a tool that changed is told of as it happened', ['a'], [told([{ ...tool('a'), parameters: { type: 'object' } }]), told([tool('a')], 'a')], [told([{ ...tool('a'), parameters: { type: 'object' } }]), told([tool('a')], 'a')]],
  ['a description that is brought up to date is no change', ['discover'], [told([tool('discover', 'one')]), told([tool('discover', 'two')], 'discover')], [told([tool('discover', 'now')]), told([])]],
])('%s', (_, visible, history, expected) => {
  expect(project(visible, ...history)).toEqual(expected)
})

test('a tool that went and came again keeps its place', () => {
  const history = [told([tool('a'), tool('b')]), told([], 'a'), told([tool('a')])]
  // Told as it happened, `a` is removed and added again behind `b`. Projected, it keeps its first
  // declaration and so its place in front.
  expect(declaredTools(history).map(({ name }) => name)).toEqual(['b', 'a'])
  expect(declaredTools(project(['a', 'b'], ...history)).map(({ name }) => name)).toEqual(['a', 'b'])
})
