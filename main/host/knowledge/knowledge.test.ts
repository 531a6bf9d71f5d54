/*
 * Tests the search for vaults and the opening of notes on real files, in a temporary home folder
 * made anew for each test. Vault lists are written to the Linux places, and requests carry device
 * and inode numbers read from the disk, so the identity checks work on true values. The desktop is
 * a set of stubs that record the opened link or the shown path.
 */
import { linkSync, lstatSync, mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { detectKnowledge } from './detect.ts'
import { type NoteOpener, openKnowledgeNote } from './openNote.ts'

let home: string
beforeEach(() => {
  // The temporary folder may itself be reached through a link. prove refuses a vault whose real
  // path differs from the given one, so the real path is taken here.
  home = realpathSync(mkdtempSync(join(tmpdir(), 'notes-')))
})
afterEach(() => rmSync(home, { recursive: true }))

const inHome = (path: string, content = ''): string => {
  const file = join(home, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
  return file
}
/**
 * Takes unknown values, so that a test can also list a path that is no string.
 */
const list = (...vaults: unknown[]) => JSON.stringify({ vaults: Object.fromEntries(vaults.map((path, index) => [`id${index}`, { path }])) })
const computer = () => ({ platform: 'linux' as const, home, env: {} })

test('the vaults of all lists are found once each, and nothing that is no folder', async () => {
  const vault = join(home, 'Notes')
  inHome('Notes/a.md')
  // One of the four survives: 'gone' fails stat, 'relative' is not absolute and 7 is no string.
  inHome('.config/obsidian/obsidian.json', list(vault, join(home, 'gone'), 'relative', 7))
  inHome('snap/obsidian/current/.config/obsidian/obsidian.json', list(vault))
  inHome('.var/app/md.obsidian.Obsidian/config/obsidian/obsidian.json', 'no list')
  expect(await detectKnowledge(computer())).toEqual({
    obsidian: { installed: false, vaults: [{ name: 'Notes', path: vault }] },
    notion: { installed: false },
  })
})

const identityOf = (path: string) => {
  // As plain numbers, inodes above 2^53 would lose digits and could match the wrong file.
  const { dev, ino } = lstatSync(path, { bigint: true })
  return { device: String(dev), inode: String(ino) }
}
/**
 * Reads the identities from the disk when called, so the files must exist by then, and a change
 * meant to be noticed must come later.
 */
const request = (relativePath: string) => {
  const vault = join(home, 'Notes')
  const ids = { requestId: crypto.randomUUID(), sourceId: crypto.randomUUID() }
  return { ...ids, vault: { path: vault, ...identityOf(vault) }, note: { relativePath, ...identityOf(join(vault, relativePath)) } }
}
const opener = (changes: Partial<NoteOpener> = {}) => ({
  ...computer(),
  confirm: async () => {},
  openUrl: vi.fn(async () => {}),
  reveal: vi.fn(async () => {}),
  hasObsidian: async () => true,
  signal: new AbortController().signal,
  ...changes,
})

// The ending is dropped unless the rest still has a dot: 'my note' goes without it, 'v1.2.md'
// keeps it. The slash becomes %2F.
test.each([
  ['in a folder/my note.md', 'Notes', 'in%20a%20folder%2Fmy%20note'],
  ['v1.2.md', 'Notes', 'v1.2.md'],
])('the note %s opens in its vault', async (path, vault, file) => {
  inHome(`Notes/${path}`)
  inHome('.config/obsidian/obsidian.json', list(join(home, 'Notes')))
  const desktop = opener()
  expect(await openKnowledgeNote(request(path), desktop)).toEqual({ opened: true, method: 'obsidian' })
  expect(desktop.openUrl).toHaveBeenCalledWith(`obsidian://open?vault=${vault}&file=${file}`)
})

// A single path with a line break spoils the whole list, although Notes is in it too.
// 'other/Notes' has the same last part as the true vault, and the link could mean either.
test.each<[reason: string, path: string, vaults: string[] | undefined, changes?: Partial<NoteOpener>]>([
  ['document_file', 'a.pdf', ['Notes']],
  ['obsidian_unavailable', 'a.md', undefined],
  ['obsidian_unavailable', 'a.md', ['Notes'], { hasObsidian: async () => false }],
  ['obsidian_unavailable', 'a.md', ['Notes', 'line\nbreak']],
  ['duplicate_vault', 'a.md', ['Notes', 'other/Notes']],
  ['not_in_obsidian', 'a.md', ['Others']],
])('for the reason %s a note is shown in its folder', async (fallbackReason, path, vaults, changes) => {
  const note = inHome(`Notes/${path}`)
  if (vaults) inHome('.config/obsidian/obsidian.json', list(...vaults.map((vault) => join(home, vault))))
  const desktop = opener(changes)
  expect(await openKnowledgeNote(request(path), desktop)).toEqual({ opened: true, method: 'revealed', fallbackReason })
  expect(desktop.reveal).toHaveBeenCalledWith(note)
})

test('a note that changed, also while the brain is asked, or that leads elsewhere stays closed', async () => {
  const note = inHome('Notes/a.md')
  const wanted = request('a.md')
  // The rename puts a new inode under the old path, while writing in place would keep the number.
  const replace = async (): Promise<void> => {
    writeFileSync(`${note}.new`, 'another')
    renameSync(`${note}.new`, note)
  }
  const desktop = opener({ confirm: replace })
  // confirm runs between the two proofs, so the first accepts the note and the second finds
  // another inode.
  await expect(openKnowledgeNote(wanted, desktop)).rejects.toThrow('knowledge_reference_changed')

  // The second name raises the link count to 2, and prove wants exactly 1.
  linkSync(note, join(home, 'Notes', 'twin.md'))
  await expect(openKnowledgeNote(request('twin.md'), desktop)).rejects.toThrow('knowledge_reference_invalid')
  inHome('elsewhere/b.md')
  symlinkSync(join(home, 'elsewhere'), join(home, 'Notes', 'inner'))
  // 'inner' is a link and so no directory to lstat; '..' is refused for its leading dot.
  for (const path of ['inner/b.md', '../elsewhere/b.md']) {
    await expect(openKnowledgeNote(request(path), desktop)).rejects.toThrow('knowledge_reference_invalid')
  }
  expect(desktop.reveal).not.toHaveBeenCalled()
})
