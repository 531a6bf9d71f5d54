/*
 * Checks the functions that interpret text after a slash: whether it looks for a command, how far
 * it has come, what it matches, and which commands may be offered. The fixtures share one id, so
 * the cases differ by name, owner, description and kind.
 */
import { expect, it } from 'vitest'

import { type Command, commandProgress, commandText, isCommandLine, isHelpRequest, isUsable, matchCommands } from './commands.ts'

const id = crypto.randomUUID()
const at = '2026-03-04T08:00:00.000Z'
const skill = (name: string, owner = 'Rosa', description = 'Writes'): Command => ({
  kind: 'skill', owner: { id: owner, name: owner },
  skill: { id, botId: id, name, description, source: 'taught', enabled: true, lastUsedAt: null, createdAt: at, updatedAt: at },
})
const app: Command = { kind: 'app', owner: { id: 'Rosa', name: 'Rosa' }, connection: { id, kind: 'app', name: 'Mail', token: 'mail' } }

// A line break, a space before the slash or a closing help word, in either language, ends the
// search.
it.each([
  ['/', true], ['/weekly report', true], ['/weekly\nreport', false], [' /weekly', false], ['/weekly help', false], ['/周报 帮助', false],
])('looks for a command in %j: %s', (text, looks) => {
  expect(isCommandLine(text)).toBe(looks)
})

it('knows a command once it is whole, and leaves what follows it to the person', () => {
  const commands = [skill('Weekly report'), skill('draw', 'Mila'), skill('draw', 'Ines'), app]
  const progress = ['/week', '/weekly REPORT', '/weekly report for Lea', '/draw', '/draw @Mila', '/draw @Mila a cat'].map((text) => commandProgress(text, commands, 'Rosa'))
  expect(progress).toEqual(['search', 'known', 'past', 'search', 'known', 'past'])
  expect(commands.map((command) => commandText(command, 'Rosa'))).toEqual(['/Weekly report', '/draw @Mila', '/draw @Ines', '/mail'])
})

it('finds commands by name, purpose and Bot, in the order of their kinds', () => {
  const commands = [app, skill('draw', 'Mila'), skill('report')]
  // `/writes` finds both skills through their shared description, `/mila` finds one through its
  // owner, and `/MAI` finds the app `Mail`.
  expect(['/', '/writes', '/mila', '/MAI', '/x'].map((text) => matchCommands(text, commands).length)).toEqual([3, 2, 1, 1, 0])
  // The app was put in first but comes out last, behind the skills.
  expect(matchCommands('/', commands).at(-1)).toBe(app)
})

it('offers no command that would ask for help or can’t be seen', () => {
  // The third name hides a zero-width space. `helper` passes because just the whole word is
  // reserved.
  expect([skill('Help'), skill('帮助'), skill('a\u200bb'), skill('helper')].map(isUsable)).toEqual([false, false, false, true])
  expect(['/report help', '/report', '/report help me'].map(isHelpRequest)).toEqual([true, false, false])
})
