import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'

import { analyzeCommand } from '#platform/commandLine/analyze.ts'
import { availability, spawn } from '#platform/sandbox/sandbox.ts'

import { createDataFolder } from '../../testBrain.ts'
import { sshCommandOf } from './sshCommand.ts'

let home: string
beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'home-'))
  await mkdir(join(home, '.ssh'))
  await writeFile(join(home, '.ssh', 'inner.conf'), 'IdentityFile ~/.ssh/key\nHost deeper\n  IdentityFile ~/.ssh/key')
  await writeFile(join(home, '.ssh', 'locked'), '-----BEGIN OPENSSH PRIVATE KEY-----\nb3BlbnNzaC1rZXktdjEAAAAACmFlczI1Ni1jdHI')
  await writeFile(join(home, '.ssh', 'config'), `
Host inner
  Include inner.conf
Host box other
  HostName 127.0.0.1
  User me
  IdentityFile ~/.ssh/key
Host safe
  IdentityFile ~/.ssh/locked
Host bare
Host behind
  ProxyCommand nc %h %p
  IdentityFile ~/.ssh/key
Host *
  Port 2200
`)
  return () => rm(home, { recursive: true })
})

const settings = { box: { enabled: true }, safe: { enabled: true }, inner: { enabled: true }, bare: { enabled: true }, behind: { enabled: true } }
const commandFor = async (line: string, agent = '') => sshCommandOf(await analyzeCommand(line, { cwd: '/work', home }), settings, () => ({ home, workplaces: [] }), agent)

test.each([
  ['ssh box ls -l', 'runs'],
  ['ssh -T me@box "ls; pwd"', 'runs'],
  ['ssh root@box ls', 'host_ssh_unsupported_target'],
  ['ssh inner ls', 'runs'],
  // What the included file says of others is for none of them.
  ['ssh deeper ls', 'nothing'],
  ['ssh other ls', 'host_ssh_not_enabled'],
  ['ssh bare ls', 'host_ssh_identity_required'],
  ['ssh behind ls', 'host_ssh_unsupported_configuration'],
  ['ssh -L 1:a:1 box', 'nothing'],
  ['ssh -oProxyCommand=id box', 'host_ssh_unsupported_syntax'],
  ['ssh box ls; cat ~/.ssh/key', 'host_ssh_unsupported_syntax'],
  ['ssh box ls > list', 'host_ssh_unsupported_syntax'],
  ['ssh unknown ls', 'nothing'],
  ['ls box', 'nothing'],
])('%s: %s', async (line, expected) => {
  const command = await commandFor(line)
  expect(command ? command.refusal ?? 'runs' : 'nothing').toBe(expected)
})

test('what Bots may have written says nothing about hosts', async () => {
  await using elsewhere = await createDataFolder()
  const folder = join(elsewhere.path, '.ssh')
  await mkdir(folder)
  await writeFile(join(folder, 'config'), 'Host box\n  IdentityFile ~/.ssh/key\nInclude ../project/hosts')
  await mkdir(join(elsewhere.path, 'project'))
  await writeFile(join(elsewhere.path, 'project', 'hosts'), 'HostName 10.0.0.1')
  const refusalIn = async (workplaces: string[]) =>
    (await sshCommandOf(await analyzeCommand('ssh box ls', { cwd: '/work', home }), settings, () => ({ home: elsewhere.path, workplaces })))?.refusal
  expect(await refusalIn([])).toBeUndefined()
  expect(await refusalIn([await realpath(join(elsewhere.path, 'project'))])).toBe('host_ssh_unsupported_configuration')
})

test('a key with a passphrase is used only through the person’s agent', async () => {
  expect(await commandFor('ssh safe ls')).toEqual({ refusal: 'host_ssh_identity_required' })
  expect(await commandFor('ssh safe ls', '/run/agent')).toMatchObject({ agent: '/run/agent', line: expect.stringContaining('IdentityAgent="/run/agent"') })
  expect(await commandFor('ssh box ls', '/run/agent')).toMatchObject({ agent: undefined, line: expect.stringContaining('IdentityAgent=none') })
})

test.runIf((await availability()).available && existsSync('/usr/bin/ssh'))('ssh reaches the host from the sandbox, and gets its words as they are', async () => {
  let greeting = ''
  const server = createServer((socket) => socket.on('error', () => {}).on('data', (piece: Buffer) => {
    greeting += piece.toString('latin1')
    socket.destroy()
  }))
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const address = server.address()
  const port = typeof address === 'object' ? address?.port : undefined
  const command = await commandFor("ssh box 'echo \"$HOME\"'")
  if (!command || command.refusal) throw new Error('It has to run')
  const rules = { cwd: home, writable: [], network: { allow: [], local: [`127.0.0.1:${port}`] } }
  const { output } = await (await spawn(command.line.replaceAll('2200', String(port)), rules)).ended
  server.close()
  expect(greeting, output).toMatch(/^SSH-2\.0-/)
  const said = await (await spawn(command.line.replace('${GIT_SSH_COMMAND:-ssh}', String.raw`printf '%s\n'`), rules)).ended
  expect(said.output.trimEnd().split('\n').slice(-3)).toEqual(['--', '127.0.0.1', 'echo "$HOME"'])
})
