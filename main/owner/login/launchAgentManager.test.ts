/*
 * Tests the launch agent manager with a simulated `launchctl` that remembers whether the one agent
 * is loaded and which label is disabled. The property list is really written to a temporary home
 * folder, so the tests can compare the file, the simulated state and the commands given.
 */
import { existsSync, mkdtempSync, readFileSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { afterEach, beforeEach, expect, test } from 'vitest'

import { type Launchctl, LaunchAgentManager } from './launchAgentManager.ts'

let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'home-'))
})
afterEach(() => rmSync(home, { recursive: true, force: true }))

const signal = new AbortController().signal
const agents = (): string => join(home, 'Library', 'LaunchAgents')

/** Does what macOS does with one agent. `refuse` names a command that fails. */
function setUp(refuse?: string) {
  const commands: string[] = []
  let loaded = false
  let disabled = ''
  const launchctl: Launchctl = async ([command = '', target = '', file]) => {
    commands.push(command)
    if (command === refuse) return { code: 5, output: '' }
    // 113 is the code the manager takes for "not loaded"; the 5 above is a plain failure to it.
    if (command === 'print') return { code: loaded ? 0 : 113, output: '' }
    // The first row belongs to another agent, so a match must go by label.
    if (command === 'print-disabled') return { code: 0, output: `"other" => enabled\n"${disabled}" => disabled` }
    // Loads only if the file is already on disk, which holds `register` to writing it before this
    // command.
    if (command === 'bootstrap') loaded = target === 'gui/501' && existsSync(file ?? '')
    if (command === 'bootout') loaded = false
    if (command === 'enable') disabled = ''
    // The target is `gui/501/<label>`, so part 2 is the label.
    if (command === 'disable') disabled = target.split('/')[2] ?? ''
    return { code: 0, output: '' }
  }
  return { manager: new LaunchAgentManager({ dataDir: '/data', executable: '/Applications/A & B/veskbot', home, userId: 501, launchctl }), commands }
}

test('the agent is loaded once, and what is switched off leaves it loaded until the next login', async () => {
  const { manager, commands } = setUp()
  await manager.register(signal)
  const [name = ''] = readdirSync(agents())
  expect(name).toMatch(/^org\.veskbot\.background\.[\da-f]{16}\.plist$/)
  expect(readFileSync(join(agents(), name), 'utf8')).toContain(
    '<array><string>/Applications/A &amp; B/veskbot</string><string>--veskbot-background</string></array>',
  )
  expect(await manager.query()).toMatchObject({ kind: 'launchd', available: true, registered: true, enabled: true, reason: 'available' })

  await manager.disableLogin(signal)
  expect(readdirSync(agents())).toEqual([])
  // The simulated agent is still loaded, but its label is disabled and its file gone: registered,
  // yet not enabled.
  expect(await manager.query()).toMatchObject({ available: true, registered: true, enabled: false })
  await manager.register(signal)
  expect(await manager.query()).toMatchObject({ enabled: true })
  // The second `register` found the agent loaded and only enabled it and wrote its file again.
  expect(commands.filter((command) => command === 'bootstrap')).toHaveLength(1)
  await manager.unregister(signal)
  expect(await manager.query()).toMatchObject({ registered: false })
})

test('a registration that the system refuses leaves no agent behind', async () => {
  await expect(setUp('bootstrap').manager.register(signal)).rejects.toThrow('background_manager_failed')
  expect(readdirSync(agents())).toEqual([])
  // Here the first query already fails, so `register` gives up before it writes a file.
  await expect(setUp('print').manager.register(signal)).rejects.toThrow('background_manager_unavailable')
})
