/*
 * Exercises the team file calls through a test host, with real files in a temporary folder and a
 * gui that answers the dialog by itself. The tests cover the single use of a choice, the refusal
 * of unsuitable or changed files, how a save replaces its target, and the rule of one dialog at a
 * time. Each test gets a new folder, which is removed afterwards.
 */
import { appendFileSync, linkSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { serveTestHost, testGui } from '../fixtures/host.ts'

/**
 * The four signature bytes and one more, which is enough for the check that save makes before its
 * dialog.
 */
const zip = Buffer.from('504b0304aa', 'hex')

let folder: string
beforeEach(() => {
  // Resolved because the temporary folder can itself be reached through a link, and the tests
  // compare whole paths.
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'teams-')))
})
afterEach(() => rmSync(folder, { recursive: true }))

/** A brain whose person chooses this file in every dialog. */
function choosing(path: string | null) {
  const asked = vi.fn(() => path)
  return { brain: serveTestHost({ gui: testGui((gui) => gui.handle('gui.pick', asked)) }).brain(), asked }
}
const inFolder = (name: string, content: string | Buffer = zip): string => {
  const path = join(folder, name)
  writeFileSync(path, content)
  return path
}

test('a chosen file is read once, and no other', async () => {
  // The mixed case of the ending shows that it is accepted in either case.
  const path = inFolder('mine.VeskBot')
  const { brain } = choosing(path)
  expect(await brain.call('host.teams.pickFile')).toBe(path)
  expect(await brain.call('host.teams.read', { file: path })).toBe(zip.toString('base64'))
  await expect(brain.call('host.teams.read', { file: path })).rejects.toThrow('team_selection_required')
  await brain.call('host.teams.pickFile')
  await expect(brain.call('host.teams.read', { file: inFolder('other.veskbot') })).rejects.toThrow('team_selection_required')
  // This is the file that was picked, but the failed read of the other one has already spent the
  // grant.
  await expect(brain.call('host.teams.read', { file: path })).rejects.toThrow('team_selection_required')
})

test('a file that changed after it was chosen is refused', async () => {
  const path = inFolder('mine.veskbot')
  const { brain } = choosing(path)
  await brain.call('host.teams.pickFile')
  // The pick recorded the file as it was then, so growing it by four bytes makes the later read
  // fail.
  appendFileSync(path, 'more')
  await expect(brain.call('host.teams.read', { file: path })).rejects.toThrow('team_file_invalid')
})

// The files are made by functions because the folder exists only once beforeEach has run.
test.each<[string, () => string]>([
  ['of another kind', () => inFolder('mine.zip')],
  ['that is a link', () => {
    symlinkSync(inFolder('target.veskbot'), join(folder, 'link.veskbot'))
    return join(folder, 'link.veskbot')
  }],
  ['that is too large', () => inFolder('large.veskbot', Buffer.alloc(20 * 1024 * 1024 + 1))],
])('a file %s can’t be chosen', async (_, make) => {
  await expect(choosing(make()).brain.call('host.teams.pickFile')).rejects.toThrow('team_file_invalid')
})

test('a team is saved whole, over what was there but through no link, and leaves nothing else behind', async () => {
  const save = (path: string | null, archive = zip) =>
    choosing(path).brain.call('host.teams.save', { archive: archive.toString('base64'), defaultName: 'Team' })
  expect(await save(null)).toEqual({ saved: false })
  const path = inFolder('team.veskbot', 'old')
  // A second name for the same file. It still reads 'old' after the save, which proves that the
  // path was given a new file and the old one was not written into.
  linkSync(path, join(folder, 'same'))
  expect(await save(path)).toEqual({ saved: true })
  expect(readFileSync(path)).toEqual(zip)
  expect(readFileSync(join(folder, 'same'), 'utf8')).toBe('old')

  symlinkSync(path, join(folder, 'link.veskbot'))
  mkdirSync(join(folder, 'folder.veskbot'))
  for (const name of ['link.veskbot', 'folder.veskbot', 'team.zip']) await expect(save(join(folder, name))).rejects.toThrow('team_file_invalid')
  // The refused saves must not leave temporary files either.
  expect(readdirSync(folder).filter((name) => name.endsWith('.tmp'))).toEqual([])

  const { brain, asked } = choosing(path)
  // Six bytes pass the length test but not the signature test, so the person is never asked.
  await expect(brain.call('host.teams.save', { archive: Buffer.from('no zip').toString('base64') })).rejects.toThrow('team_file_invalid')
  expect(asked).not.toHaveBeenCalled()
})

test('one dialog is open at a time, also when nobody waits for it any more', async () => {
  const dialog = Promise.withResolvers<string | null>()
  const brain = serveTestHost({ gui: testGui((gui) => gui.handle('gui.pick', () => dialog.promise)) }).brain()
  const first = brain.call('host.teams.pickFile')
  await expect(brain.call('host.teams.pickFile')).rejects.toThrow('team_picker_busy')
  // Cancelling frees the first caller at once, but the dialog promise is still pending, so the
  // next pick is still busy.
  await brain.call('host.teams.cancel')
  await expect(first).rejects.toThrow('team_cancelled')
  await expect(brain.call('host.teams.pickFile')).rejects.toThrow('team_picker_busy')
  dialog.resolve(null)
  // The busy mark is cleared some turns after the dialog settles, so the call is repeated until it
  // gets through. It then gets null from the same settled promise.
  await vi.waitFor(async () => expect(await brain.call('host.teams.pickFile')).toBeNull())
})
