/*
 * Checks how a group's shared folders, the primary one and the workspace revision change together.
 * The tests act through groupFolders and compare the result of state, where the revision comes
 * first and the folders follow in their order, so that an unwanted change of either shows up.
 */
import { beforeEach, expect, test } from 'vitest'

import type { Store } from '../store.ts'
import { createBot, createTestStore } from '../testStore.ts'

const runner = `runner:${'a'.repeat(64)}`

let store: Store
let groupId: string
beforeEach((test) => {
  store = createTestStore(test)
  groupId = newGroup()
})

const newGroup = (): string => store.groups.create({ name: 'Team', botIds: [createBot(store).id, createBot(store).id] }).id
const folders = () => store.groupFolders.list(groupId)
const idOf = (path: string): string => folders().find((folder) => folder.path === path)?.id ?? ''
const state = () => {
  const { revision } = store.groupFolders.identity(groupId)
  return [revision, ...folders().map(({ name, role }) => `${name} ${role}`)]
}

test('the first folder is primary until that is changed once', () => {
  const { groupFolders } = store
  expect(groupFolders.add(groupId, { path: '/work/site' })).toBe(true)
  // The first folder counts twice: setPrimary creates the workspace row at revision 1, and touch
  // raises it to 2.
  expect(state()).toEqual([2, 'site primary'])
  groupFolders.add(groupId, { path: '/work/notes' })
  expect(state()).toEqual([3, 'site primary', 'notes readonly'])
  expect(store.groups.get(groupId)).toMatchObject({ folders: folders(), primaryFolderId: idOf('/work/site'), workspaceRevision: 3 })

  expect(groupFolders.remove(groupId, idOf('/work/site'))).toBe(true)
  // Clearing the primary folder makes 4 and the removal 5; the folder that is left isn't promoted.
  expect(state()).toEqual([5, 'notes readonly'])
  groupFolders.remove(groupId, idOf('/work/notes'))
  groupFolders.add(groupId, { path: '/work/new' })
  // The group is empty again before this add, but its primary was initialized earlier, so the new
  // folder stays readonly.
  expect(state()).toEqual([7, 'new readonly'])
  groupFolders.setPrimary(groupId, idOf('/work/new'))
  expect(state()).toEqual([8, 'new primary'])
})

test('a folder is there once for each computer, and its name follows the rules of that one', () => {
  const add = (path: string, location?: string, displayPath?: string): boolean => store.groupFolders.add(groupId, { path, location, displayPath })
  // Path and location together identify a folder, so only the third call meets one that exists.
  expect([add('/site'), add('/site', runner), add('/site')]).toEqual([true, true, false])
  const { revision } = store.groupFolders.identity(groupId)
  // A known folder takes the new display path without a touch, which is why the revision stands
  // still.
  expect(add('/site', undefined, '/shown')).toBe(false)
  expect(store.groupFolders.identity(groupId).revision).toBe(revision)
  // The drive letter selects Windows rules and gives "site"; the last path starts with a slash, so
  // its backslash stays part of the name.
  for (const path of [String.raw`C:\work\site`, '/', String.raw`/a\b`]) add(path, runner)
  expect(folders().map(({ name, location, displayPath }) => [name, location, displayPath])).toEqual([
    ['site', undefined, '/shown'],
    ['site', runner, '/site'],
    ['site', runner, String.raw`C:\work\site`],
    ['/', runner, '/'],
    [String.raw`a\b`, runner, String.raw`/a\b`],
  ])
})

test('what does not fit is refused and changes nothing', () => {
  const { groupFolders } = store
  for (let index = 0; index < 32; index++) groupFolders.add(groupId, { path: `/${index}` })
  const before = state()
  const other = newGroup()
  expect(() => groupFolders.add(groupId, { path: '/32' })).toThrow('Group folder limit')
  // A known folder is looked up before the limit is checked, so even a full group answers false
  // here instead of throwing.
  expect(groupFolders.add(groupId, { path: '/31' })).toBe(false)
  expect(() => groupFolders.add(other, { path: 'relative' })).toThrow('Absolute path required')
  expect(() => groupFolders.add(crypto.randomUUID(), { path: '/x' })).toThrow('Unknown group')
  expect(() => groupFolders.setPrimary(other, idOf('/0'))).toThrow('Unknown group folder')
  expect(groupFolders.remove(other, idOf('/0'))).toBe(false)
  expect(state()).toEqual(before)
  // These are the defaults for a group without a workspace row, so the refused calls wrote none.
  expect(groupFolders.identity(other)).toEqual({ primaryFolderId: null, revision: 0, primaryInitialized: false })
})
