/*
 * Checks the three parts that stand between the brain and the desktop: which paths are allowed,
 * which requests go to the interface or fall back to the desktop, and how a Bot's notifications
 * replace each other. Paths are tried on real folders and a real symbolic link in a temporary
 * root. The interface is played by a peer at the other end of a channel, and the notifications by
 * a fake that records what was raised.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterAll, beforeAll, expect, test, vi } from 'vitest'

import { GuiHostMethods } from '#contract/host/gui.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { createPeer } from '#contract/rpc/peer.ts'
import { Emitter } from '#platform/base/event.ts'
import { createChannel } from '#platform/shell/ports/port.ts'
import { createShell } from '#platform/shell/shell.ts'

import { utilityPort } from '../../brain/process/utilityPort.ts'
import { createRedactor } from '../../log/redactor.ts'
import { allowedFile } from './allowedFile.ts'
import { BotNotices } from './botNotices.ts'
import { HostCapabilities } from './capabilities.ts'

/**
 * Shared by the tests below, so assertions look at the last call instead of the number of calls.
 */
const logger = { info: vi.fn(), warn: vi.fn(), error: vi.fn() }
let root: string
beforeAll(() => {
  // The temporary folder may itself lie behind a link, as on macOS. Resolving it first lets the
  // results be compared with plain joined paths.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'roots-')))
  // "..deep" is an ordinary name that merely begins with two dots. A check that looks only for a
  // leading ".." would wrongly take it for a way out of "in".
  for (const folder of ['in', 'out', 'in/..deep']) mkdirSync(join(root, folder))
  for (const file of ['in/file', 'out/file', 'in/..deep/file']) writeFileSync(join(root, file), '')
  // Lies inside the allowed folder but leads outside it, so a check on the path as written would
  // let it through.
  symlinkSync(join(root, 'out', 'file'), join(root, 'in', 'link'))
})
afterAll(() => rmSync(root, { recursive: true, force: true }))

// An outcome with an underscore is an error message, any other is the expected path below the
// root. The same folder "in" is refused by default and accepted with `folders`.
test.each<[path: string, outcome: string, folders?: boolean]>([
  ['in/file', 'in/file'],
  ['in/..deep/file', 'in/..deep/file'],
  ['in/../in/file', 'in/file'],
  ['out/file', 'path_not_allowed'],
  ['in/link', 'path_not_allowed'],
  ['in', 'path_not_allowed'],
  ['in', 'in', true],
  ['in/gone', 'path_unavailable'],
])('of the folder "in", %s is %s', async (path, outcome, folders = false) => {
  // The first allowed folder does not exist, which must not spoil the match with the second.
  // `join` has already resolved "in/../in/file" before the call.
  const allowed = allowedFile(join(root, path), [join(root, 'gone'), join(root, 'in')], { folders })
  expect(await allowed.catch((error: Error) => error.message)).toBe(outcome.includes('_') ? outcome : join(root, outcome))
})

test('a relative path is refused before anything is touched', async () => {
  await expect(allowedFile('in/file', [root])).rejects.toThrow('invalid_path')
  // Here the file is fine, but the line break in the allowed folder is enough to refuse the
  // request.
  await expect(allowedFile(join(root, 'in/file'), [`${root}\n`])).rejects.toThrow('invalid_path')
})

test('the interface opens what it is allowed to, and the desktop takes over for links when there is none', async () => {
  // The two ends of one channel: `owner` calls, and `page` answers as the interface would.
  const [owner, page] = createChannel().map((port) => createPeer(utilityPort(port), { methods: GuiHostMethods, events: {} }))
  const opened = vi.fn(() => null)
  page!.handle('gui.openPath', opened)
  // These two answer as if no interface were attached, while `gui.openPath` works, so both
  // outcomes are tested with one host.
  for (const method of ['gui.pick', 'gui.openExternal'] as const) {
    page!.handle(method, () => {
      throw new RpcError(RpcErrorCodes.unsupported, 'gui_offline')
    })
  }
  const openUrl = vi.fn(async () => {})
  const desktop = createShell({ name: 'Test', version: '1', packaged: false, executable: '' })
  // Only `openUrl` is replaced in the real shell, so the test can watch the fallback without
  // opening a browser.
  const host = new HostCapabilities({
    shell: { ...desktop, opener: { ...desktop.opener, openUrl } },
    gui: owner!.call.bind(owner),
    logger,
    redactor: createRedactor(),
    foreground: () => false,
    focusBot: () => {},
  })
  const file = { path: join(root, 'in/file'), allowedRoots: [root] }
  await host.openPath(file)
  // The interface receives the checked path alone, and the allowed folders stay behind.
  expect(opened).toHaveBeenCalledWith({ path: file.path }, expect.anything())
  expect(logger.info).toHaveBeenLastCalledWith({ module: 'host', event: 'path.opened', audit: true })

  // A dialog has no substitute on the desktop, so the error reaches the caller, whereas the link
  // below is opened by the shell.
  await expect(host.pickFolder({})).rejects.toThrow('gui_offline')
  await host.openExternal({ url: 'https://example.com/' })
  expect(openUrl).toHaveBeenCalledWith('https://example.com/')
  host.dispose()
  await expect(host.openPath(file)).rejects.toThrow('host_closed')
})

test('a Bot has one notification, whose click leads to it', () => {
  const raised: { title: string; body: string; click: Emitter<void>; close: () => void }[] = []
  let foreground = false
  const focusBot = vi.fn()
  const notices = new BotNotices({
    logger,
    redactor: createRedactor(),
    foreground: () => foreground,
    focusBot,
    notifications: {
      supported: true,
      // Keeps each notification with its own click emitter, so the test can click a particular one
      // later.
      show(text) {
        const click = new Emitter<void>()
        const close = vi.fn()
        raised.push({ ...text, click, close })
        return { onClick: click.event, onClose: new Emitter<void>().event, onFailed: new Emitter<string>().event, close }
      },
    },
  })
  const botId = crypto.randomUUID()
  // Ninety emoji are 180 UTF-16 units. The expected 80 whole emoji show that the limit counts
  // characters and does not cut one in half, and the tab has to become a space.
  const notice = { title: 'Done\tnow', body: '😀'.repeat(90), botId, conversationId: crypto.randomUUID(), routineRunId: crypto.randomUUID() }
  expect(notices.notify(notice)).toEqual({ shown: true })
  expect(notices.notify(notice)).toEqual({ shown: true })
  expect(raised[0]).toMatchObject({ title: 'Done now', body: '😀'.repeat(80) })
  // Raising the second notification for the same Bot closed the first.
  expect(raised[0]!.close).toHaveBeenCalledOnce()
  raised[1]!.click.fire()
  expect(focusBot).toHaveBeenCalledExactlyOnceWith({ botId, tab: 'topics', conversationId: notice.conversationId })
  // The option is a function, so the change takes effect with the next notice. That one is not
  // raised, which leaves the count at two.
  foreground = true
  expect(notices.notify(notice)).toEqual({ shown: false, reason: 'foreground' })
  notices.dispose()
  expect(raised).toHaveLength(2)
})
