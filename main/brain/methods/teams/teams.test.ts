/*
 * Sends a group through export, preview and import in a started test brain, then gives the file
 * reader input that it has to refuse. The round trip has to run in this order, because import
 * needs the id that the picked file's preview carries.
 */
import { expect, test } from 'vitest'

import { createZip } from '#platform/base/zip.ts'

import { createDataFolder, startTestBrain } from '../../testBrain.ts'
import { readTeamFile } from './teamFile.ts'

test('Bots and their group come back from a file as they were, but for secrets and for what the person never allowed', async () => {
  await using folder = await createDataFolder()
  const brain = await startTestBrain(folder.path)
  const { client } = brain
  await client.call('providers.setApiKey', { providerId: 'openai', apiKey: 'sk-this-is-a-secret-key' })
  const { groupIds, botIds } = await client.call('builtin.create', { groups: ['software-team'], source: 'template' })
  // 'always' can't be stricter than any general level, so it is missing from the preview below,
  // while 'never' passes unless the general level is 'never' too.
  await client.call('bots.update', { botId: botIds[0]!, systemPrompt: 'Use sk-this-is-a-secret-key', permissionOverrides: { run_command: 'always', web: 'never' } })
  const skill = { name: 'Tides', description: 'Sail', body: 'Ask the moon, not sk-this-is-a-secret-key', params: [] }
  await client.call('skills.create', { requestId: crypto.randomUUID(), botId: botIds[0]!, document: skill, enabled: false, files: [{ path: 'a/moon.txt', text: 'Full' }] })
  expect(await client.call('teams.export', { groupId: groupIds[0]! })).toEqual({ saved: true })

  const preview = (await client.call('teams.pickFile'))!
  const { previewId } = preview
  expect(preview.groups).toMatchObject([{ members: [expect.any(String), expect.any(String), expect.any(String)] }])
  // Redaction changes the key but not the start of the prompt, so the edited Bot can still be
  // found by it.
  const [developer] = preview.bots.filter(({ systemPrompt }) => systemPrompt.startsWith('Use'))
  expect(developer).toMatchObject({ systemPrompt: 'Use [REDACTED]', permissions: { web: 'never' }, leftOut: 0, skills: [{ document: { body: 'Ask the moon, not [REDACTED]' }, files: [{ path: 'SKILL.md' }, { path: 'a/moon.txt' }] }] })
  const before = (await client.call('bots.list')).length
  const made = await client.call('teams.import', { previewId })
  expect(await client.call('bots.list')).toHaveLength(before + 3)
  const learned = await Promise.all(made.botIds.map((botId) => client.call('skills.list', { botId })))
  // One skill over all the new Bots, and still switched off as it was before the export.
  expect(learned.flat()).toMatchObject([{ name: 'Tides', source: 'imported', enabled: false }])
  const group = await client.call('groups.get', { groupId: made.groupIds[0]! })
  expect(group.members.map(({ botId }) => botId).toSorted()).toEqual(made.botIds.toSorted())
  // The first import used the preview up, so the same id can't make the team twice.
  await expect(client.call('teams.import', { previewId })).rejects.toThrow('team_preview_expired')
  await brain.stop()
  expect(brain.log).toEqual([])
})

// Each case fails at another step: the first has no zip signature and isn't valid UTF-8, the
// second is a zip in which team.json can't be found, and the third is sound JSON that the schema
// turns down.
test.each([
  ['no zip and no text', Buffer.from([0, 255, 1])],
  ['a zip without a team', createZip([{ name: 'other.json', bytes: Buffer.from('{}'), modified: new Date() }])],
  ['a group of strangers', Buffer.from(JSON.stringify({ format: 'veskbot-team', version: 1, bots: [], groups: [] }))],
])('%s is no team file', (_, file) => {
  expect(() => readTeamFile(file)).toThrow()
})
