/*
 * Tests deleting a note at two levels: trashKnowledgeNote with stubs for the system's trash and
 * its fallback, and trashOnLinux with real moves in a temporary folder. 'my disk' is a second disk
 * just in the made-up mount table; it is an ordinary folder, so the cases for another disk first
 * need a home trash that is refused. The Linux group needs user IDs and permission bits and is
 * skipped elsewhere. Each test starts with a fresh note that holds 'text'.
 */
import { chmodSync, existsSync, lstatSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'

import { noteVersion } from '#platform/files/markdownNote.ts'

import { mountRoot, trashOnLinux } from './linuxTrash.ts'
import { trashKnowledgeNote } from './trashNote.ts'

let folder: string
let note: string
beforeEach(() => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'trash-')))
  mkdirSync(join(folder, 'my disk', 'Notes'), { recursive: true })
  // The space and the accent make the tests cover the encoding of paths in descriptions.
  note = join(folder, 'my disk', 'Notes', 'día 1.md')
  writeFileSync(note, 'text')
})
afterEach(() => rmSync(folder, { recursive: true }))

const { signal } = new AbortController()

describe('a note that a Bot deletes', () => {
  // Reads the disk when called, so identity and version are those of the note at that moment.
  const request = () => {
    const vault = join(folder, 'my disk', 'Notes')
    const { dev, ino } = lstatSync(vault, { bigint: true })
    const expectedVersion = noteVersion({ text: 'text', stats: lstatSync(note, { bigint: true }) })
    return { vault: { path: vault, device: String(dev), inode: String(ino) }, relativePath: 'día 1.md', expectedVersion }
  }

  test('goes to the trash of the system, else to another that programs find', async () => {
    const trash = vi.fn(async () => {})
    const fallback = vi.fn(async () => {})
    expect(await trashKnowledgeNote(request(), { trash, fallback, signal })).toEqual({ trashed: true })
    expect(trash).toHaveBeenCalledWith(note)
    expect(fallback).not.toHaveBeenCalled()
    // From here the system's trash fails and the fallback gets the note. The stubs move nothing,
    // so the same note serves all three calls.
    trash.mockRejectedValue(new Error('none'))
    await trashKnowledgeNote(request(), { trash, fallback, signal })
    expect(fallback).toHaveBeenCalledWith(note)
    await expect(trashKnowledgeNote(request(), { trash, fallback: undefined, signal })).rejects.toThrow('knowledge_trash_unavailable')
  })

  test('stays when it is no longer the one that was read, also while the system tries', async () => {
    const fallback = vi.fn(async () => {})
    // Taken before the edit and used for all three attempts, so it keeps the version of 'text'.
    const read = request()
    // Changes the note and then fails, so the fallback would be next in line for a note that
    // nobody has read.
    const edit = async (): Promise<void> => {
      writeFileSync(note, 'edited')
      throw new Error('none')
    }
    await expect(trashKnowledgeNote(read, { trash: edit, fallback, signal })).rejects.toThrow('knowledge_conflict')
    // The note is already edited when this attempt starts. One stub plays both roles, so the last
    // check covers either way of trashing.
    await expect(trashKnowledgeNote(read, { trash: fallback, fallback, signal })).rejects.toThrow('knowledge_conflict')
    // A missing note gives the same conflict as a changed one.
    rmSync(note)
    await expect(trashKnowledgeNote(read, { trash: fallback, fallback, signal })).rejects.toThrow('knowledge_conflict')
    expect(fallback).not.toHaveBeenCalled()
  })

  // 'con' is a reserved device name on Windows, and it must be refused on other systems too.
  // 'linked/a.md' does exist behind the link, so its refusal can't come from a missing file.
  test.each(['../Notes/día 1.md', '.hidden.md', 'con.md', 'a.txt', 'linked/a.md'])('is not looked for at %s', async (relativePath) => {
    mkdirSync(join(folder, 'elsewhere'))
    writeFileSync(join(folder, 'elsewhere', 'a.md'), 'text')
    symlinkSync(join(folder, 'elsewhere'), join(folder, 'my disk', 'Notes', 'linked'))
    const trash = vi.fn(async () => {})
    await expect(trashKnowledgeNote({ ...request(), relativePath }, { trash, fallback: undefined, signal })).rejects.toThrow('knowledge_path_invalid')
    expect(trash).not.toHaveBeenCalled()
  })
})

describe.runIf(process.platform === 'linux')('the trash of a Linux desktop', () => {
  /** The one description there, and what lies beside it. */
  const trashed = (trash: string): { path: string | undefined; text: string } => {
    // An empty folder gives an empty name, and the next check then fails.
    const [name = ''] = readdirSync(join(trash, 'files'))
    // File and description must share their name, and nothing else may lie in the folder.
    expect(readdirSync(join(trash, 'info'))).toEqual([`${name}.trashinfo`])
    const [header, path, date] = readFileSync(join(trash, 'info', `${name}.trashinfo`), 'utf8').split('\n')
    expect(header).toBe('[Trash Info]')
    expect(date).toMatch(/^DeletionDate=\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d$/)
    return { path, text: readFileSync(join(trash, 'files', name), 'utf8') }
  }
  // The space is written as \040, as the kernel does, so the mount is found just when that is
  // decoded.
  const mounts = async () => `1 0 8:1 / / rw - ext4 a rw\n2 1 8:2 / ${folder}/my\\040disk rw - ext4 b rw\n`
  // A relative data folder is ignored, which leads to '.local/share' in the home folder.
  const place = () => ({ home: folder, dataHome: 'relative', signal, mounts })
  const user = String(process.getuid?.())

  test('is that of the home folder', async () => {
    await trashOnLinux(note, place())
    // The home trash records the full path, encoded part by part.
    const path = `${folder}/my disk/Notes/día 1.md`.split('/').map(encodeURIComponent).join('/')
    expect(trashed(join(folder, '.local', 'share', 'Trash'))).toEqual({ path: `Path=${path}`, text: 'text' })
    expect(existsSync(note)).toBe(false)
  })

  // 0o1777 has the sticky bit, so the shared folder is used. 0o777 lacks it, so the search moves
  // on to the user's own folder.
  test.each([
    ['the one that its users share', 0o1777, join('.Trash', user)],
    ['one of its own where the shared one is open to tampering', 0o777, `.Trash-${user}`],
  ])('is, for a file on another disk, %s', async (_, mode, trash) => {
    const home = join(folder, 'home')
    // The home trash exists but is open to its group, so claimFolder refuses it and the other disk
    // gets its turn.
    mkdirSync(join(home, 'Trash'), { recursive: true })
    // Others could write there.
    chmodSync(join(home, 'Trash'), 0o770)
    const shared = join(folder, 'my disk', '.Trash')
    mkdirSync(shared)
    // Set apart from mkdir, because the process's umask could take bits away from a mode given
    // there.
    chmodSync(shared, mode)
    await trashOnLinux(note, { ...place(), dataHome: home })
    // On its own disk the path is recorded from the mount point on, without the folders above it.
    expect(trashed(join(folder, 'my disk', trash))).toEqual({ path: 'Path=Notes/d%C3%ADa%201.md', text: 'text' })
  })

  test('is nowhere else when that of the same disk cannot be trusted', async () => {
    mkdirSync(join(folder, 'Trash'))
    chmodSync(join(folder, 'Trash'), 0o770)
    // With a single mount, note and trash share a disk, so the refusal is passed on and no other
    // trash is tried.
    const oneDisk = async () => '1 0 8:1 / / rw - ext4 a rw\n'
    await expect(trashOnLinux(note, { ...place(), dataHome: folder, mounts: oneDisk })).rejects.toThrow('Invalid Trash directory')
    expect(readFileSync(note, 'utf8')).toBe('text')
  })

  test('belongs to the innermost mount', async () => {
    expect(mountRoot(note, await mounts())).toBe(join(folder, 'my disk'))
    // 'my disk2' begins like the mount's name but is another folder, so just the root holds it.
    expect(mountRoot(`${folder}/my disk2/a`, await mounts())).toBe('/')
  })
})
