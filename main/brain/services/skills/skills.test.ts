/*
 * Calls the skills methods through the client of a test Bot's brain and scripts what the model
 * server answers, so that requests and replies show what the Bot was told and what its tools did.
 * The tests go from a taught skill in use, over changes, copies and removal, to folders and
 * archives that a person picks. Each test starts a Bot of its own, which `await using` disposes of
 * at the end. Steps inside a test lean on earlier ones, since ids, paths and previews are passed
 * along.
 */
import { mkdir, readdir, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

import { expect, test } from 'vitest'

import { createZip } from '#platform/base/zip.ts'

import { lastText, texts } from '../../../../test/modelServer.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'

const document = { name: 'Tide table', description: 'Tells when to sail', body: 'Begin with the moon.', params: [] }
/**
 * A fresh `requestId` makes each call a new wish; a test that passes its own in `more` overrides
 * it, because the spread comes last.
 */
const create = ({ brain, id }: TestBot, more: object = {}) => brain.client.call('skills.create', { requestId: crypto.randomUUID(), botId: id, document, ...more })
/**
 * Joins the texts of the latest request, so the Bot must have been asked something before.
 */
const told = ({ server }: TestBot): string => texts(server.requests.at(-1)!).join('\n')

test('a Bot is told of its skills, reads and runs what belongs to them, and can change none of it', async () => {
  await using bot = await startTestBot()
  const { client } = bot.brain
  const { id } = await create(bot, { files: [{ path: 'scripts/moon.sh', text: 'echo full moon' }] })
  bot.server.answer = () => ['Hello']
  await bot.ask('Hello')
  // The path is taken from what the Bot was told, not built here, so the later steps use the same
  // path that a model would see.
  const path = /- Tide table: Tells when to sail \((.+SKILL\.md)\)/.exec(told(bot))?.[1] ?? ''

  const use = (tool: string, input: object) => {
    // One tool call is waiting. The first request gets it as its answer; by the next one `left` is
    // empty, so the model echoes the last text it was sent, and the tool's result ends up in
    // `content`.
    const left = [{ tool, input }]
    bot.server.answer = (request) => [left.shift() ?? lastText(request)]
    return bot.ask('/Tide table today')
  }
  const read = await use('read_file', { path })
  expect([read.content, read.tools?.[0]?.summary]).toEqual([expect.stringContaining('Begin with the moon.'), 'Used skill "Tide table"'])
  const [skill] = await client.call('skills.list', { botId: bot.id })
  expect(skill?.lastUsedAt).toEqual(expect.any(String))
  // Listens before the command is asked for, because `use` waits for the whole answer and the
  // approval has to be given while it does.
  const asked = bot.brain.next('approval.requested').then((card) => client.call('approvals.resolve', { id: card.id, decision: 'allow', remember: false }))
  // The path ends in SKILL.md, so `..` takes that name off and leads to the skill's own folder.
  const ran = await use('run_command', { command: `sh ${join(path, '../scripts/moon.sh')}` })
  await asked
  expect(ran.content).toContain('full moon')
  expect((await use('write_file', { path, content: 'Forget the moon' })).tools?.[0]?.status).toBe('blocked')

  await client.call('skills.setEnabled', { skillId: id, enabled: false })
  await bot.ask('Bye')
  // What follows the last `<skills>` is what counts, as earlier parts of the conversation may
  // still name the skill.
  expect(told(bot).split('<skills>').at(-1)).toContain('Nothing any more.')
})

test('a skill is changed once for each request, whole or not at all', async () => {
  await using bot = await startTestBot()
  const { client } = bot.brain
  const requestId = crypto.randomUUID()
  const files = [{ path: 'Notes.md', text: 'Old' }, { path: 'a/b.txt', text: 'b' }]
  // Both calls are under way at once with one `requestId`. The second finds what the first has
  // made and gives back the same skill, instead of failing because the name is taken.
  const [first, again] = await Promise.all([create(bot, { requestId, files }), create(bot, { requestId, files })])
  expect(again).toEqual(first)
  // A new `requestId` with the same name is another skill, and that name is taken.
  await expect(create(bot)).rejects.toThrow('skill_name_exists')

  const change = (patch: object, changes: object[]) => client.call('skills.update', { requestId: crypto.randomUUID(), skillId: first.id, patch, files: changes as never })
  // `a` is already a folder, as it holds `a/b.txt`. The new name in the same change must not come
  // through either, which the next line checks.
  await expect(change({ name: 'Tides' }, [{ path: 'a', text: 'A file where a folder is' }])).rejects.toThrow('skill_files_invalid')
  expect((await client.call('skills.get', { skillId: first.id })).skill.name).toBe('Tide table')
  // Paths are matched without regard to case: `notes.md` takes the place of `Notes.md`, and
  // `A/B.txt` removes `a/b.txt`. Asking to remove `skill.md` leaves the instructions where they
  // are.
  await change({ name: 'Tides' }, [{ path: 'notes.md', text: 'New' }, { path: 'A/B.txt', remove: true }, { path: 'skill.md', remove: true }])
  const now = await client.call('skills.get', { skillId: first.id })
  // Version 2 and not 3, since the refused change did not count. The 3 bytes are those of "New".
  expect(now).toMatchObject({ skill: { name: 'Tides' }, document: { ...document, name: 'Tides', version: 2 }, files: [{ path: 'notes.md', bytes: 3, text: true, script: false }] })
  await expect(client.call('skills.readFile', { skillId: first.id, path: '../../home' })).rejects.toThrow('skill_files_invalid')
  // The duplicate is made before the skill is deleted, so its file can only be read afterwards if
  // it has a copy of its own.
  const { id: copy } = await client.call('bots.duplicate', { botId: bot.id })
  await client.call('skills.delete', { skillId: first.id, confirmed: true })
  const [copied] = await client.call('skills.list', { botId: copy })
  expect(await client.call('skills.readFile', { skillId: copied?.id ?? '', path: 'notes.md' })).toMatchObject({ text: 'New' })
  expect(await client.call('skills.list', { botId: bot.id })).toEqual([])
})

test('what the person picks is shown before it is taken, and keeps what its author wrote', async () => {
  await using bot = await startTestBot()
  const { client, picks } = bot.brain
  const folder = join(bot.dataDir, 'picked')
  const write = async (path: string, text: string): Promise<void> => {
    await mkdir(join(folder, path, '..'), { recursive: true })
    await writeFile(join(folder, path), text)
  }
  await write('README.md', 'Many skills')
  await write('tides/SKILL.md', '---\nname: Tide table\ndescription: Theirs\nlicense: MIT\nallowed-tools: Bash\nmetadata:\n  version: "3"\n---\nLook up.')
  await write('tides/run', '#!/bin/sh')
  await write('tides/LICENSE', 'GNU General Public License')
  // Takes the name "Tide table" first, so that the import further down has to find another one.
  await create(bot)
  const preview = async (from: 'file' | 'folder' = 'folder', batchId?: string) => {
    // Puts in place the folder that the next preview is to find picked, so each preview needs its
    // own push.
    picks.push(folder)
    return client.call('skills.preview', { botId: bot.id, from, batchId })
  }
  const details = await preview()
  // The skill's folder is `tides`, so README.md beside it is the 1 skipped file. `run` has no
  // extension and still counts as a script.
  expect(details).toMatchObject({
    document: { name: 'Tide table', body: 'Look up.', sourceFields: ['allowed-tools'], sourceVersion: '3' },
    source: 'folder', sourceName: 'picked', skipped: 1, summary: { scriptCount: 1, licenses: [{ path: 'LICENSE', gpl: true }] },
  })
  const { previewId } = details!
  expect(await client.call('skills.previewFile', { previewId, path: 'run' })).toEqual({ path: 'run', text: '#!/bin/sh' })
  const skill = await client.call('skills.import', { previewId })
  // The name was free in the preview's folder but not with this Bot, so a number is added.
  expect(skill).toMatchObject({ name: 'Tide table 2', source: 'imported' })
  const { text } = await client.call('skills.readFile', { skillId: skill.id, path: 'LICENSE' })
  expect(text).toContain('GNU')
  await client.call('skills.update', { requestId: crypto.randomUUID(), skillId: skill.id, patch: { body: 'Look down.' } })
  // The skill's own version goes from 1 to 2, while the author's "3" and the fields from the
  // source outlast a change of the body.
  expect((await client.call('skills.get', { skillId: skill.id })).document).toMatchObject({ body: 'Look down.', version: 2, sourceVersion: '3', sourceFields: ['allowed-tools'] })
  // An import uses its preview up.
  await expect(client.call('skills.import', { previewId })).rejects.toThrow('skill_preview_expired')

  const batchId = crypto.randomUUID()
  await preview('folder', batchId)
  await client.call('skills.cancelPreviewBatch', { batchId })
  // Looks below the folder for waiting copies, not below the Bot's own skills, so neither the
  // taught nor the imported skill shows up here.
  expect((await readdir(join(bot.dataDir, 'skills'), { recursive: true })).filter((name) => name.includes('SKILL'))).toEqual([])
  // The link lies inside `tides` and so belongs to the skill; one link is enough to refuse the
  // whole folder.
  await symlink('/etc/passwd', join(folder, 'tides', 'names'))
  await expect(preview()).rejects.toThrow('skill_import_unsafe')
})

test('an archive brings nothing that would lie elsewhere', async () => {
  await using bot = await startTestBot()
  const { client, files } = bot.brain
  const pick = async (name: string) => {
    const path = join(bot.dataDir, 'skill.zip')
    // Both entries hold the same valid instructions, so the two archives differ only in where the
    // second entry would lie.
    const entries = ['tides/SKILL.md', name].map((each) => ({ name: each, bytes: Buffer.from('---\nname: Tides\ndescription: Theirs\n---\nLook up.'), modified: new Date() }))
    await writeFile(path, createZip(entries))
    files.push(path)
    return client.call('skills.preview', { botId: bot.id })
  }
  await expect(pick('../SKILL.md')).rejects.toThrow('skill_import_unsafe')
  // The common folder `tides` is taken off, so the paths start at the skill itself.
  expect(await pick('tides/more.md')).toMatchObject({ source: 'zip', files: [{ path: 'SKILL.md' }, { path: 'more.md' }] })
})
