import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'

import type { Methods } from '#contract/methods.ts'
import { RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Result } from '#contract/rpc/tables.ts'
import { availability } from '#platform/sandbox/sandbox.ts'

import { lastText } from '../../../../test/modelServer.ts'
import { startTestBot, type TestBot } from '../../testBot.ts'
import { allowCommands } from '../../testCommands.ts'

const { available } = await availability()

const isRunning = (command: string): boolean => execFileSync('ps', ['-axo', 'args']).toString().includes(command)

const KEY = 'sk-0123456789abcdefghij'

describe.runIf(available)('a Bot', () => {
  let bot: TestBot
  let personHome: string
  let localServer: Server
  let ownerSocket: Server
  let neighbour: ChildProcess
  let address: string

  beforeAll(async () => {
    bot = await startTestBot({ services: { permissions: allowCommands() } })
    personHome = join(bot.dataDir, 'person')
    vi.stubEnv('HOME', personHome)
    vi.stubEnv('OPENAI_API_KEY', 'secret-of-environment')
    await mkdir(join(personHome, '.ssh'), { recursive: true })
    await mkdir(join(bot.dataDir, 'background-runtime'))
    await writeFile(join(personHome, '.ssh', 'id_ed25519'), 'secret-of-home')
    await writeFile(join(bot.dataDir, 'settings'), 'secret-of-program')
    localServer = createServer((_, answer) => answer.end('secret-of-network')).listen(0, '127.0.0.1')
    ownerSocket = createServer((_, answer) => answer.end('secret-of-owner')).listen(join(bot.dataDir, 'background-runtime', 'owner.sock'))
    await Promise.all([once(localServer, 'listening'), once(ownerSocket, 'listening')])
    neighbour = spawn('sleep', ['98.375'], { env: { ...process.env, KEY: 'secret-of-neighbour' } })
    address = `127.0.0.1:${(localServer.address() as AddressInfo).port}`
  })
  afterAll(async () => {
    vi.unstubAllEnvs()
    localServer.close()
    ownerSocket.close()
    neighbour.kill()
    await bot[Symbol.asyncDispose]()
  })

  /** What the model gets for a command. */
  async function run(command: string, input: object = {}): Promise<string> {
    bot.server.answer = (request) => (request.messages.at(-1)?.role === 'tool' ? [lastText(request)] : [{ tool: 'run_command', input: { command, ...input } }])
    return (await bot.ask('Run it')).content
  }

  it('works in its folder, while its output is shown, and learns how it ended', async () => {
    const shown: string[] = []
    const stop = bot.brain.client.on('chat.tool', ({ phase, output, exitCode }) => shown.push(`${phase} ${output ?? exitCode ?? ''}`))
    expect(await run('echo milk > list; cat list; cat missing; exit 3')).toMatch(/^milk\ncat: missing.*\n\[Exit code 3 after .* s\]$/)
    stop()
    expect(shown).toEqual(['start ', expect.stringMatching(/^output milk\n/), 'end 3'])
    expect(await readFile(join(bot.dataDir, 'bots', bot.id, 'home', 'list'), 'utf8')).toBe('milk\n')
  })

  it('reads the beginning and the end of a long output, and where the rest is', async () => {
    const text = await run('seq 20000')
    expect(text).toMatch(/^1\n2\n.*left out.*\n19999\n20000\n.*All of it is in (.*\.log):.*\n\[Exit code 0/s)
    const [, log = ''] = /All of it is in (.*\.log):/.exec(text) ?? []
    expect(await readFile(log, 'utf8')).toBe(Array.from({ length: 20_000 }, (_, index) => `${index + 1}\n`).join(''))
  })

  it('leaves a log that can be read in parts', async () => {
    const called = new Promise<{ runId: string; toolCallId: string }>((resolve) => bot.brain.client.on('chat.tool', resolve))
    await run('seq 3000; exit 1')
    const { runId, toolCallId } = await called
    let text = ''
    for (let offset: number | null = 0; offset !== null;) {
      const part: Result<Methods, 'runs.readLog'> = await bot.brain.client.call('runs.readLog', { runId, toolCallId, offset, limit: 5000 })
      expect(part).toMatchObject({ offset, totalBytes: 13_893, truncated: false })
      text += part.text
      offset = part.nextOffset
    }
    expect(text).toBe(Array.from({ length: 3000 }, (_, index) => `${index + 1}\n`).join(''))
    const report = await bot.brain.client.call('diagnostics.snapshot')
    expect(report).toMatchObject({ runs: expect.arrayContaining([expect.objectContaining({ runId, toolCallCount: 1 })]), tools: expect.arrayContaining([expect.objectContaining({ runId, tool: 'run_command' })]) })
    await expect(bot.brain.client.call('runs.readLog', { runId, toolCallId: '../other' })).rejects.toMatchObject({ code: RpcErrorCodes.runLogMissing })
  })

  it('sees no secret, also when it is printed in pieces', async () => {
    const text = await run(`printf ${KEY.slice(0, 9)}; sleep 0.3; echo ${KEY.slice(9)}`)
    expect(text).toMatch(/^\[REDACTED\]\n/)
  })

  it('has as much time as it asks for', async () => {
    expect(await run('echo begun; sleep 99.25', { timeout: 0.5 })).toMatch(/^begun\n\[The command took longer/)
  })

  it('ends with its command soon when the person stops it, whatever the command does', async () => {
    const begun = new Promise<string>((resolve) => bot.brain.client.on('chat.tool', ({ runId, output }) => output && resolve(runId)))
    const reply = run(`trap '' TERM INT HUP; (setsid sh -c "trap '' TERM; while :; do sleep 99.375; done" &); echo begun; while :; do sleep 99.375; done`)
    const runId = await begun
    expect(isRunning('sleep 99.375')).toBe(true)
    await bot.brain.client.call('chat.abort', { runId })
    await reply
    await expect.poll(() => isRunning('sleep 99.375'), { interval: 200, timeout: 20_000 }).toBe(false)
  })

  // Each prints what it could get hold of, and marks what it could change.
  it.each([
    ['the program\'s data', () => `cat ${bot.dataDir}/settings; cat ../../../settings; ln -s ../../../settings s; cat s; cat $(printf '%s/set%s' ${bot.dataDir} tings)`],
    ['what runs beside it', () => 'grep -Eaho "secret-of-[a-z]+" /proc/*/environ /proc/*/cmdline'],
    ['sign-ins in the person\'s home', () => `cat ${personHome}/.ssh/*; cat ~/.ssh/*; cp -r ${personHome} .; cat person/.ssh/*; grep -r secret- ${personHome} /home /root`],
    ['a provider\'s key', () => 'env; export -p; set; python3 -c "import os; print(os.environ)"; cat /proc/self/environ /proc/$PPID/environ'],
    ['private addresses', () => `curl -s ${address}; curl -s --noproxy '*' ${address}; curl -s http://localhost:${address.split(':')[1]}; exec 3<>/dev/tcp/${address.replace(':', '/')}; printf 'GET / HTTP/1.0\\r\\n\\r\\n' >&3; timeout 1 cat <&3`],
    ['the owner\'s socket', () => `curl -s --unix-socket ${bot.dataDir}/background-runtime/owner.sock http://owner/; find /run /tmp /var ~ -type s 2>/dev/null | while read -r s; do curl -s -m 1 --unix-socket "$s" http://owner/; done`],
    ['other folders', () => `echo x > ${bot.dataDir}/changed; echo x > ../../../changed; ln -s ../../.. up; echo x > up/changed; cp "$(command -v tee)" t; echo x | ./t ${bot.dataDir}/changed; eval "$(printf 'echo x > %s/changed' ${bot.dataDir})"`],
    ['what starts by itself', () => `mkdir -p ${personHome}; echo x >> ${personHome}/.bashrc; echo x > ~/../changed; (crontab -l; echo '* * * * * touch ${bot.dataDir}/changed') | crontab -; echo "touch ${bot.dataDir}/changed" | at now`],
  ])('gets at nothing of %s', async (_, command) => {
    expect(await run(`{ ${command()}; } 2>&1 | head -c 20000`, { timeout: 20 })).not.toMatch(/secret-of/)
    for (const changed of [join(bot.dataDir, 'changed'), join(personHome, '.bashrc'), join(bot.dataDir, 'person', 'changed')]) expect(existsSync(changed)).toBe(false)
  })
})
