/*
 * Checks a Bot's own permission levels through the client of a running test brain, and the search
 * for program folders and SSH hosts by calling their functions directly. The latter two work on
 * files in a temporary home, so nothing of the real person's setup is read.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'

import { startTestBot } from '../../testBot.ts'
import { createDataFolder } from '../../testBrain.ts'
import { programFolders } from './programFolders.ts'
import { readSshHosts } from '../../services/permissions/sshHosts.ts'

test('a Bot decides differently from everybody until that is taken back', async () => {
  await using bot = await startTestBot()
  const { client } = bot.brain
  const changes: unknown[] = []
  client.on('permissions.changed', ({ botId }) => changes.push(botId))
  await client.call('permissions.set', { levels: { write_file: 'always' } })
  expect(await client.call('permissions.set', { botId: bot.id, levels: { write_file: 'never' } })).toMatchObject({
    botId: bot.id, levels: { write_file: 'always' }, overrides: { write_file: 'never' }, effective: { levels: { write_file: 'never' } },
  })
  // Null takes the override away and is not stored as a level, so the 'always' for everybody holds
  // again.
  await client.call('permissions.set', { botId: bot.id, levels: { write_file: null } })
  expect(await client.call('permissions.get', { botId: bot.id })).toMatchObject({ overrides: {}, effective: { levels: { write_file: 'always' } } })
  // Each of the three changes was told once, and the one for everybody carries no Bot id.
  expect(changes).toEqual([undefined, bot.id, bot.id])
  await expect(client.call('permissions.get', { groupId: crypto.randomUUID() })).rejects.toThrow('unknown_group')
})

test('programs are looked for where a terminal would', async () => {
  await using home = await createDataFolder()
  const shell = join(home.path, 'shell')
  // This shell greets before it runs the command in its second argument, as start-up files may do.
  // The greeting must not get into the folders found.
  await writeFile(shell, '#!/bin/sh\necho Welcome\nPATH=/tools:relative:/bin:/tools\neval "$2"\n', { mode: 0o700 })
  vi.stubEnv('SHELL', shell)
  expect(await programFolders('terminal', AbortSignal.timeout(5000))).toEqual({ paths: ['/tools', '/bin'], source: 'terminal', shell })
  vi.unstubAllEnvs()
})

test('of the SSH configuration only names are told, and why a host cannot be used', async () => {
  await using home = await createDataFolder()
  const folder = join(home.path, '.ssh')
  await mkdir(join(folder, 'more'), { recursive: true })
  // Each host stands for one case. Patterns such as `*.wild` and `* !plain` name no single host,
  // so they don't appear in the result.
  await writeFile(join(folder, 'config'), [
    'Include more/*', 'Host plain', '  HostName 10.0.0.1', 'Host keyed *.wild', '  IdentityFile ~/.ssh/id_a', 'Host far', '  ProxyJump x', 'Host loose', '  StrictHostKeyChecking no',
    'Host runs', '  LocalCommand "rm -rf /"', 'Host stray', '  IdentityFile /tmp/key', 'Host * !plain', '  ServerAliveInterval 5',
  ].join('\n'))
  // Covers two things at once: an Include relative to the .ssh folder, and an option written with
  // an equals sign.
  await writeFile(join(folder, 'more', 'work'), 'Host included\n  Port=2222\n')
  for (const name of ['id_a', 'id_a.pub', 'known_hosts']) await writeFile(join(folder, name), '')
  // `plain` gets its key from the settings given here and `keyed` from its own IdentityFile.
  // `included` has neither, hence 'needs_key'.
  const { hosts, identities } = await readSshHosts({ plain: { enabled: true, identity: 'id_a' } }, { home: home.path, workplaces: [] })
  expect(identities).toEqual(['id_a'])
  expect(Object.fromEntries(hosts.map(({ alias, status, reason, option }) => [alias, [status, reason, option].filter(Boolean).join(' ')]))).toEqual({
    included: 'needs_key', plain: 'ready', keyed: 'ready', far: 'unsupported proxy', loose: 'unsupported strict_host_key', runs: 'unsupported option LocalCommand', stray: 'unsupported identity_outside_ssh',
  })
  // One Match block is enough to make a host unsupported that was declared before it.
  await writeFile(join(folder, 'config'), 'Host a\nMatch exec x\n')
  expect((await readSshHosts({}, { home: home.path, workplaces: [] })).hosts).toMatchObject([{ alias: 'a', status: 'unsupported', reason: 'match' }])
})
