import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { expect, onTestFinished, test, vi } from 'vitest'

import { isAppUrl, parseAppUrl } from './appUrl.ts'
import { parseProviderImportUrl } from './providerImportUrl.ts'
import { registerAppUrlScheme } from './registerScheme.ts'

const role = { view: 'role-import', kind: 'role', id: 'qa-engineer', version: 1000 }

// A link can be ours and still lead nowhere: a version of 0, 100001, 2.5 or nothing gives no
// target, nor does an unknown key. Of a repeated key the last value counts, and `1e3` is read as
// the number 1000. URL parsing lowers the case of the scheme but not of this scheme's host, so
// VESKBOT passes and IMPORT does not.
test.each<[link: string, ours: boolean, target?: object]>([
  ['veskbot://open', true],
  ['veskbot://signed-in?code=1', true],
  ['VESKBOT://import/any?kind=role&id=qa-engineer&version=1e3', true, role],
  ['veskbot://import?kind=role&kind=group&id=dev-lite&version=1', true, { view: 'role-import', kind: 'group', id: 'dev-lite', version: 1 }],
  ...['0', '100001', '2.5', ''].map((version): [string, boolean] => [`veskbot://import?kind=role&id=a&version=${version}`, true]),
  ['veskbot://import?kind=role&id=a&version=1&more=1', true],
  ['veskbot://IMPORT?kind=role&id=a&version=1', false],
  ['veskbot://provider/import?name=a', false],
  ['https://import?kind=role&id=a&version=1', false],
])('%s is ours: %s', (link, ours, target) => {
  expect(isAppUrl(link)).toBe(ours)
  expect(parseAppUrl(link)).toEqual(target)
})

const offer = (query: string) => parseProviderImportUrl(`veskbot://provider/import?${query}`)
const chat = 'chat=https%3A%2F%2Fa.example%2Fv1'

test('an offered provider is read with its first endpoint and each model once', () => {
  // The second endpoint has to be acceptable too, although just the first one is used. The list
  // a,b,a loses its repetition, and the plus sign in the name is read as a space.
  expect(offer(`name=My+App&${chat}&gemini=http%3A%2F%2Flocalhost%3A1&models=a,b,a&model=b&key=sk-1`)).toEqual({
    status: 'review',
    request: {
      name: 'My App', baseUrl: 'https://a.example/v1', api: 'openai-completions', models: ['a', 'b'], model: 'b', scope: 'default', key: 'sk-1',
    },
  })
  expect(offer(`name=App&${chat}&model=m&scope=bot:Ann`)).toMatchObject({ request: { models: ['m'], scope: 'bot:Ann' } })
})

// A name is expected where the query could be read and the name itself is acceptable. Unknown or
// repeated keys, broken text and excess length stop the reading earlier, so those refusals stay
// nameless.
test.each<[why: string, query: string, name?: string]>([
  ['a plain address on the internet', 'name=App&chat=http%3A%2F%2Fa.example&model=m', 'App'],
  ['one bad endpoint among good ones', `name=App&${chat}&gemini=ftp%3A%2F%2Fa&model=m`, 'App'],
  ['no model', `name=App&${chat}`, 'App'],
  ['an empty model', `name=App&${chat}&models=a,,b&model=a`, 'App'],
  ['a name that hides something', `name=App%E2%80%8B&${chat}&model=m`],
  ['a key twice', `name=App&name=App&${chat}&model=m`],
  ['an unknown key', `name=App&${chat}&model=m&more=1`],
  ['broken text', `name=App&${chat}&model=%FF`],
  ['a lone percent sign', `name=App&${chat}&model=%`],
  ['too much', `name=App&${chat}&model=${'m'.repeat(20_000)}`],
])('an offer with %s is refused', (_, query, name) => {
  expect(offer(query)).toEqual({ status: 'refused', ...(name && { name }) })
})

test('the desktop is told once who follows our links, and never by a development build', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'links-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const tool = join(folder, 'xdg-mime')
  // Each call of this script adds its arguments as one line to `told`, so the file shows how often
  // the tool ran and with what.
  writeFileSync(tool, `#!/bin/sh\necho "$@" >> "${folder}/told"\n`)
  chmodSync(tool, 0o755)
  // This has to come before `registration` is built, which copies PATH into the `env` that the
  // tool is started with.
  vi.stubEnv('PATH', `${folder}:${process.env['PATH']}`)
  onTestFinished(() => void vi.unstubAllEnvs())
  const logger = { info: vi.fn(), warn: vi.fn(), error: vi.fn() }
  const registration = { platform: 'linux', dev: false, env: { PATH: process.env['PATH'], XDG_DATA_HOME: folder }, executable: '/opt/vesk bot', logger } as const
  await registerAppUrlScheme({ ...registration, dev: true })
  expect(logger.info).toHaveBeenCalledWith({ module: 'app-url', event: 'register_skipped', reason: 'development' })
  await registerAppUrlScheme(registration)
  // The second call finds an identical entry on disk and returns before it starts the tool, hence
  // the single line expected in `told`.
  await registerAppUrlScheme(registration)
  expect(readFileSync(join(folder, 'told'), 'utf8')).toBe('default vesk-bot.desktop x-scheme-handler/veskbot\n')
  expect(readFileSync(join(folder, 'applications', 'vesk-bot.desktop'), 'utf8')).toContain('Exec="/opt/vesk bot" %u\n')
  expect(logger.warn).not.toHaveBeenCalled()
})
