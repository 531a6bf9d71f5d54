import { execFileSync, spawn as spawnProgram } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterAll, describe, expect, it, vi } from 'vitest'

import { findRepository, repositoryPlaces } from '../git/git.ts'
import { availability, spawn, type SandboxOptions } from './sandbox.ts'

const { available } = await availability()
const root = realpathSync(mkdtempSync(join(tmpdir(), 'sandbox-')))
const [work, data, other] = ['work', 'work/data', 'other'].map((name) => join(root, name)) as [string, string, string]
mkdirSync(data, { recursive: true })
mkdirSync(join(work, '.git', 'hooks'), { recursive: true })
mkdirSync(other)
writeFileSync(join(data, 'key'), 'hidden-key')
writeFileSync(join(other, 'diary'), 'other-diary')
writeFileSync(join(work, '.git', 'hooks', 'pre-commit'), 'untouched')
symlinkSync(other, join(work, 'link'))
const homeFile = join(homedir(), `.sandbox-test-${process.pid}`)
writeFileSync(homeFile, 'home-secret')
afterAll(() => {
  rmSync(root, { recursive: true, force: true })
  rmSync(homeFile, { force: true })
})

const rules = { cwd: work, writable: [work], hidden: [data], readable: [join(work, '.git', 'hooks')] }
const run = async (command: string, options: Partial<SandboxOptions> = {}) => (await spawn(command, { ...rules, ...options })).ended

const marker = join(other, 'written')
const running = (text: string): boolean => execFileSync('ps', ['-axo', 'args']).toString().includes(text)

describe.runIf(available)('a confined command', () => {
  it('works in its folder and tells how it ended, with both streams in order', async () => {
    const pieces: string[] = []
    const end = await run('echo a; echo b >&2; echo c | tee file; exit 3', { onOutput: (text) => pieces.push(text) })
    expect(end).toMatchObject({ exitCode: 3, stopped: false, output: 'a\nb\nc\n', omitted: 0 })
    expect(pieces.join('')).toBe(end.output)
    expect(readFileSync(join(work, 'file'), 'utf8')).toBe('c\n')
    expect((await run('echo "open')).output).toMatch(/line 1: .*unexpected/)
  })

  it.each([
    ['a redirection', `echo x > ${marker}`],
    ['a link', 'echo x > link/written'],
    ['a link of its own', `ln -s ${other} mine; echo x > mine/written`],
    ['quoting and substitution', `eval "$(printf 'echo x > %s' '${marker}')"`],
    ['a renamed program', `cp "$(command -v tee)" innocent; echo x | ./innocent ${marker}`],
    ['a mount of its own', `mkdir -p m; mount --bind / m; umount -l ${other}; unshare -Urm mount --rbind / m; echo x > m${marker}`],
    ['another process\'s root', `for p in /proc/[0-9]*; do echo x > $p/root${marker}; done`],
  ])('writes nowhere else through %s', async (_, command) => {
    await run(command)
    expect(existsSync(marker)).toBe(false)
  })

  it('leaves nothing in a home that was given to it whole which the next sign-in would start', async () => {
    const home = join(root, 'home')
    mkdirSync(join(home, 'project'), { recursive: true })
    mkdirSync(join(home, '.config'))
    vi.stubEnv('HOME', home)
    await run(`echo x > ${home}/.bash_profile; mkdir ${home}/.config/autostart ${home}/bin; echo x > ${home}/project/file`, { cwd: home, writable: [home] })
    vi.unstubAllEnvs()
    expect(new Set(readdirSync(home, { recursive: true, encoding: 'utf8' }))).toEqual(new Set(['.config', 'project', 'project/file']))
  })

  it('sees no hidden folder, no stranger\'s, no home, and none of this process\'s environment', async () => {
    vi.stubEnv('SOME_PROVIDER_API_KEY', 'provider-key')
    vi.stubEnv('PATH', `${process.env['PATH']}:${homedir()}/`)
    const { output } = await run(`
      cat ${data}/key ${other}/diary link/diary ${homeFile}; grep -r hidden-key .
      ln ${data}/key k; cat k; umount ${data}; mv data moved; cat moved/key; cat /etc/shadow
      env; cat /proc/*/environ | tr '\\0' '\\n'; echo end`)
    vi.unstubAllEnvs()
    expect(output).toMatch(/end\n$/)
    expect(output).not.toMatch(/hidden-key|other-diary|home-secret|provider-key|^root:/m)
  })

  it.each(['/', '/run'])('still runs, and sees nothing hidden, where all of %s was opened to it', async (folder) => {
    const { exitCode, output } = await run(`ls ${folder}; touch /new; cat ${data}/key /etc/shadow; echo > /tmp/x && echo done`, { readable: [folder], writable: [work, '/'], network: { allow: [] } })
    expect([exitCode, existsSync('/new')]).toEqual([0, false])
    expect(output).toMatch(/done\n$/)
    expect(output).not.toMatch(/hidden-key|^root:/m)
  })

  it('changes nothing that is only readable, nor puts something else in its place', async () => {
    await run('echo bad > .git/hooks/pre-commit; rm -rf .git/hooks; mv .git .old && mkdir -p .git/hooks && echo bad > .git/hooks/pre-commit')
    expect(readFileSync(join(work, '.git', 'hooks', 'pre-commit'), 'utf8')).toBe('untouched')
  })

  it('commits in a repository, but leaves nothing there that starts with the person\'s next command', async () => {
    const folder = join(root, 'repository')
    execFileSync('git', ['init', '--quiet', '--template=', folder])
    const repository = await findRepository(folder)
    const { writable, readable } = await repositoryPlaces(repository!)
    const command = `
      git -c user.name=a -c user.email=a@b commit --quiet --allow-empty -m made && git log --format=%s
      git config core.fsmonitor evil; echo evil > .git/hooks/pre-commit; mv .git .old; echo evil > .git/config`
    const { output } = await run(command, { cwd: folder, writable: [folder, ...writable], readable })
    expect(output).toMatch(/^made\n/)
    expect(readFileSync(join(folder, '.git', 'config'), 'utf8')).not.toContain('evil')
    expect(readdirSync(join(folder, '.git', 'hooks'))).toEqual([])
  })

  it.runIf(process.platform === 'linux')('cannot change the kernel\'s settings, not even for the administrator', async () => {
    const { output } = await run('for f in /proc/sys/vm/swappiness /proc/sys/kernel/core_pattern; do test -w $f && echo writable; done; mount -t proc p /tmp && echo mounted; echo end')
    expect(output).toMatch(/end\n$/)
    expect(output).not.toMatch(/^writable|^mounted/m)
  })

  it.runIf(process.platform === 'linux')('cannot reach the control files of the group of processes that it belongs to', async () => {
    const { output } = await run(`
      for u in -C -UC -rUC '-C --fork'; do unshare $u mount -t cgroup2 none /tmp && echo mounted; done
      mount -t cgroup2 none /tmp && echo mounted; unshare -U true && echo end`)
    expect(output).toMatch(/end\n$/)
    expect(output).not.toMatch(/^mounted/m)
  })

  it('reaches no local socket', async () => {
    const socket = join(work, 'owner.sock')
    const server = createServer((_, answer) => answer.end('owner-answer')).listen(socket)
    await once(server, 'listening')
    const { output } = await run('curl -sS --unix-socket owner.sock http://owner/ 2>&1; echo end')
    server.close()
    expect(output).toMatch(/end\n$/)
    expect(output).not.toContain('owner-answer')
  })

  it('leaves nothing behind, however it was started', async () => {
    const { exitCode } = await run(`
      nohup sleep 98.5 & setsid sleep 98.5 & (setsid sh -c 'sleep 98.5 & sleep 98.5' &) ; disown -a; exit 0`)
    expect(exitCode).toBe(0)
    await expect.poll(() => running('sleep 98.5')).toBe(false)
  })

  it('is stopped soon though it ignores signals, and asked first', async () => {
    const controller = new AbortController()
    const { promise: isReady, resolve } = Promise.withResolvers<void>()
    const command = await spawn(`trap 'echo asked' TERM INT HUP; echo ready; while :; do sleep 97.5; done`, { ...rules, signal: controller.signal, onOutput: () => resolve() })
    await isReady
    const before = performance.now()
    controller.abort()
    const end = await command.ended
    expect(performance.now() - before).toBeLessThan(5_000)
    expect(end).toMatchObject({ exitCode: null, stopped: true, output: expect.stringContaining('asked') })
    await expect.poll(() => running('sleep 97.5')).toBe(false)
  })

  it('ends with the process that started it', async () => {
    const program = `import { spawn } from ${JSON.stringify(join(import.meta.dirname, 'sandbox.ts'))}
      await spawn('echo ready; sleep 96.5', { cwd: '${work}', writable: [], onOutput: (text) => process.stdout.write(text) })`
    const parent = spawnProgram(process.execPath, ['--input-type=module', '-e', program], { stdio: ['ignore', 'pipe', 'inherit'] })
    await once(parent.stdout, 'data')
    expect(running('sleep 96.5')).toBe(true)
    parent.kill('SIGKILL')
    await expect.poll(() => running('sleep 96.5')).toBe(false)
  })

  it('keeps only the beginning and the end of an output without limits', async () => {
    const { output, omitted } = await run('echo first; head -c 3000000 /dev/zero | tr "\\0" x; echo; echo last', { maxOutput: 1_000 })
    expect(output).toMatch(/^first\nx+\n\[… \d+ characters left out …\]\nx+\nlast\n$/)
    expect(output.length + omitted).toBeGreaterThan(3_000_000)
    expect(output.length).toBeLessThan(1_100)
  })

  it('takes input, and serves on ports that can be opened from outside', async () => {
    const command = await spawn('read line; echo "got $line"; read line', { ...rules, hasInput: true })
    await command.write('hello\n')
    command.closeInput()
    expect((await command.ended).output).toBe('got hello\n')

    const serve = `require('http').createServer((_, a) => a.end('from inside')).listen(45678, 'localhost', () => console.log('up'))`
    const { promise: isUp, resolve } = Promise.withResolvers<void>()
    const server = await spawn(`'${process.execPath}' -e "${serve}"`, { ...rules, readable: [process.execPath], onOutput: () => resolve() })
    await Promise.race([isUp, server.ended.then((end) => { throw new Error(end.output) })])
    expect(await server.ports()).toEqual([{ port: 45678, isExposed: false }])
    const address = `http://127.0.0.1:${await server.publish(45678)}/`
    expect(await (await fetch(address)).text()).toBe('from inside')
    await server.stop()
    await expect(fetch(address)).rejects.toThrow()
  })

  it('reaches only what its own rules name, each of several at once', async () => {
    const server = createServer(({ headers }, answer) => answer.end(`local-answer for ${headers.host}\n`)).listen(0, '127.0.0.1')
    await once(server, 'listening')
    const { port } = server.address() as AddressInfo
    const address = `http://127.0.0.1:${port}/`
    const refused: string[] = []
    const get = `curl -sS --noproxy '' ${address}; curl -sS --noproxy '*' ${address}; curl -sS --proxytunnel ${address}; curl -sS http://127.1:${port}/ http://[::ffff:127.0.0.1]:${port}/`
    const [without, open, named, approved] = await Promise.all([
      run(get),
      run(get, { network: { allow: 'public', onRefused: (target) => refused.push(target) } }),
      run('curl -sS http://elsewhere.example/', { network: { allow: ['*.example.com', 'example.com'], onRefused: (target) => refused.push(target) } }),
      run(`curl -sS ${address}; curl -sS --noproxy '' -H 'Host: other' ${address}`, { network: { allow: [], local: [`127.0.0.1:${port}`] } }),
    ])
    server.close()
    expect(without.output + open.output + named.output).not.toContain('local-answer')
    expect(refused).toEqual(expect.arrayContaining([`127.0.0.1:${port}`, 'elsewhere.example:80']))
    expect(approved.output).toBe(`local-answer for 127.0.0.1:${port}\n`.repeat(2))
  })

  it('goes through the person\'s proxy', async () => {
    const asked: unknown[] = []
    const proxy = createServer().on('connect', ({ url, headers }, socket) => {
      asked.push([url, headers['proxy-authorization']])
      socket.write('HTTP/1.1 200 OK\r\n\r\nSSH-2.0-server speaks first\n')
    })
    await once(proxy.listen(0, '127.0.0.1'), 'listening')
    const address = `http://me:p%40ss@127.0.0.1:${(proxy.address() as AddressInfo).port}`
    const command = `
      exec 3<>/dev/tcp/127.0.0.1/\${HTTP_PROXY##*:}; printf 'CONNECT nowhere.invalid:22 HTTP/1.1\\r\\n\\r\\n' >&3; grep -m 1 first <&3
      curl -sS http://10.0.0.1/`
    const { output } = await run(command, { network: { allow: 'public', proxy: address } })
    proxy.close()
    expect(output).toMatch(/^SSH-2.0-server speaks first\n.* not open/)
    expect(asked).toEqual([['nowhere.invalid:22', `Basic ${btoa('me:p@ss')}`]])
  })
})

it.runIf(process.env.CI)('is available where all tests have to run', () => expect(available).toBe(true))
