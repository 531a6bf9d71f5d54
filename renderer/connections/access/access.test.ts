/*
 * Checks how an access changes when someone is switched over, first on plain lists and then
 * through calls between two connected test peers. The handlers on the brain side stand in for the
 * real methods and, in one test, record what they receive, so the order and content of the calls
 * can be compared. The short names and colours for tiles are checked at the end.
 */
import { expect, test } from 'vitest'

import type { ConnectorAccess } from '#contract/connectors/access.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { connectedPeers } from '../../common/testPeers.ts'
import { accessIsOn, flipAccess, withSelected } from './access.ts'
import { flipEveryone, toggleConnectionAccess } from './changeAccess.ts'
import { letterTone, monogram } from './letters.ts'

/**
 * Pads the number to twelve digits, so id(7) ends in 000000000007 and has the shape of a UUID.
 */
const id = (number: number): string => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`
const bot = (number: number) => ({ kind: 'bot', id: id(number) }) as const
const group = (number: number) => ({ kind: 'group', id: id(number) }) as const
/**
 * Uses "ask_first" instead of "all", which also checks that everything but "selected" counts as
 * open to everyone.
 */
const open: ConnectorAccess = { mode: 'ask_first', bots: [], groups: [] }
const { signal } = new AbortController()

test('whoever is switched over in what is open to everyone leaves a list of names', () => {
  const botIds = [1, 2, 3].map(id)
  expect([accessIsOn(open, bot(1)), accessIsOn(open, group(9))]).toEqual([true, false])
  expect(flipAccess(open, botIds, bot(2))).toEqual({ mode: 'selected', bots: [id(1), id(3)], groups: [] })
  expect(flipAccess(open, botIds, group(9))).toEqual({ mode: 'selected', bots: botIds, groups: [id(9)] })
  // "b" is not on the page but is known, so it gets a row. "gone" is neither, so it is missing.
  expect(withSelected([{ id: 'a' }], [{ id: 'a' }, { id: 'b' }], ['b', 'gone'])).toEqual({ rows: [{ id: 'a' }, { id: 'b' }], missing: ['gone'] })
})

// The limit is 500 names. Of 501 Bots, turning one off leaves 500, which fits, while adding a
// group leaves all 501. With 600, the eleven pages that may be read are all full at 550 Bots, so
// it gives up before anything is flipped.
test.each([
  ['501 Bots, one of them turned off', 501, bot(1), 500],
  ['501 Bots and a group', 501, group(9), undefined],
  ['a Bot that is not there', 60, bot(99), undefined],
  ['more Bots than can be listed', 600, bot(1), undefined],
])('everyone by name: %s', async (_case, count, target, left) => {
  const [page, brain] = connectedPeers(Methods, Events)
  const bots = Array.from({ length: count }, (_, index) => ({
    id: id(index + 1), name: 'Bot', isMain: false, category: 'chat' as const, avatarShape: 'blob', avatarColor: 'blue', avatarEyes: 'dot', systemPrompt: '', modelProvider: null, modelId: null,
    thinkingLevel: 'off' as const, createdAt: '2026-01-01T00:00:00.000Z', updatedAt: '2026-01-01T00:00:00.000Z',
  }))
  brain.handle('bots.list', (params) => {
    // Without `before` nothing is found, and -1 + 1 starts at the first Bot. With the id of the
    // 50th, the index 49 leads to the 51st.
    const from = bots.findIndex((each) => each.id === params?.before) + 1
    return bots.slice(from, from + (params?.limit ?? 50))
  })
  const flipped = flipEveryone(page, signal, open, target)
  if (left === undefined) await expect(flipped).rejects.toThrow('connector_access_target_limit')
  else expect((await flipped).bots).toHaveLength(left)
})

test('what was brought over starts for the first who may use it', async () => {
  const [page, brain] = connectedPeers(Methods, Events)
  const connector = (number: number) => ({
    id: id(number), revision: 4, name: 'Files', kind: 'mcp_stdio' as const, status: 'disabled' as const, statusDetailCode: null, enabled: false, outsideSandbox: false,
    confirmationMode: 'read_write' as const, identity: 'user' as const, pluginInstallationId: id(7), serverId: `s${number}`,
  })
  const calls: unknown[] = []
  brain.handle('connectors.update', ({ access }) => {
    calls.push(access?.bots)
    return { ...connector(1), revision: 9 }
  })
  brain.handle('connectors.setEnabled', ({ expectedRevision }) => {
    calls.push(expectedRevision)
    return { operationId: id(8) }
  })
  const summary = { access: { mode: 'selected' as const, bots: [], groups: [] }, originTool: 'cursor' as const }
  const toggle = { connectors: [connector(1), connector(2)], botIds: [], target: bot(3) }
  await toggleConnectionAccess(page, signal, { ...toggle, summary })
  // The update comes first and answers with revision 9, which the first connector then uses. The
  // second one was read at 4 and is expected at 5, because the shared access raised its revision
  // too.
  expect(calls).toEqual([[id(3)], 9, 5])
  await toggleConnectionAccess(page, signal, { ...toggle, summary: { ...summary, access: { ...summary.access, bots: [id(5)] } } })
  // The first run left three entries, so the slice shows the second run alone. Somebody was listed
  // already, so there is an update and nothing is started.
  expect(calls.slice(3)).toEqual([[id(5), id(3)]])
})

// An inner capital or an underscore begins a new part, as in "GitHub" and "my_tool". A blank name
// still gets a sign.
test.each([
  ['GitHub', 'GH'], ['notion', 'NO'], ['my_tool', 'MT'], ['MCP', 'MC'], ['iPhone', 'IP'], ['3d printer', '3P'], ['日历', '日'], [' ', '?'],
])('%s is shortened to %s', (name, letters) => expect(monogram(name)).toBe(letters))

// Fixed results keep a tile's colour from changing between runs. Different names may share one, as
// "ab" and "Calendar" do.
test('a name has one colour', () => expect(['', 'b', 'c', 'ab', 'abc', 'Calendar'].map(letterTone)).toEqual(['blue', 'blue', 'teal', 'green', 'amber', 'green']))
