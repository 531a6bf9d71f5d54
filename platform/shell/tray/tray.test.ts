/*
 * Plays the bar of a desktop against a real StatusItem on a message bus of its own. A second
 * connection takes the watcher's name and waits for the icon to register; gdbus then asks for
 * properties and menu as a bar would. It runs only where both tools are installed.
 */
import { execFile, spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { promisify } from 'node:util'

import { expect, test, vi } from 'vitest'

import { isInstalled } from '../desktop/runTool.ts'
import { emptyBody, SessionBus } from '../dbus/sessionBus.ts'
import { StatusItem } from './statusItem.ts'

const run = promisify(execFile)

test.runIf(isInstalled('dbus-daemon') && isInstalled('gdbus'))('a bar shows the icon, and a click does what the menu said when it opened', async () => {
  // `using` kills the daemon when the test ends, also by a failed expectation.
  using daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], { stdio: ['ignore', 'pipe', 'ignore'] })
  const address = await new Promise<string>((resolve) => createInterface(daemon.stdout).once('line', resolve))
  const tray = new StatusItem('Vesk', address)
  tray.setImage('/icon.png')
  tray.setToolTip('Läuft')
  const [open, quit, shown] = [vi.fn(), vi.fn(), vi.fn()]
  tray.onAboutToShow(shown)
  tray.setMenu([{ label: 'my_bot', click: open }, { separator: true }, { label: 'Pause', submenu: [{ label: 'An hour' }] }])

  // The bar comes after the icon, as when the desktop restarts it.
  const registered = Promise.withResolvers<unknown>()
  const bar = await SessionBus.open(address, {
    answer({ member, body }) {
      if (member === 'RegisterStatusNotifierItem') registered.resolve(body[0])
      return emptyBody
    },
    signalled: () => {},
  })
  const bus = { destination: 'org.freedesktop.DBus', path: '/org/freedesktop/DBus', interface: 'org.freedesktop.DBus' }
  const name = 'org.kde.StatusNotifierWatcher'
  // Taking the name makes the bus announce a new owner, upon which the icon registers.
  await bar.call({ ...bus, member: 'RequestName' }, { signature: 'su', values: [name, 0] })
  expect(await registered.promise).toBe('/StatusNotifierItem')

  const [names] = await bar.call({ ...bus, member: 'ListNames' })
  // Unique names begin with a colon. The test counts on the icon having connected before the bar,
  // so that its name sorts first.
  const [item = ''] = (Array.isArray(names) ? names : []).map(String).filter((known) => known.startsWith(':')).sort()
  const ask = async (path: string, method: string, ...args: string[]): Promise<string> => {
    const { stdout } = await run('gdbus', ['call', '--address', address, '--dest', item, '--object-path', path, '--method', method, ...args])
    return stdout
  }
  const properties = await ask('/StatusNotifierItem', 'org.freedesktop.DBus.Properties.GetAll', 'org.kde.StatusNotifierItem')
  expect(properties).toContain("'IconName': <'/icon.png'>")
  expect(properties).toContain("'Läuft'")
  const menu = (method: string, ...args: string[]): Promise<string> => ask('/StatusNotifierMenu', `com.canonical.dbusmenu.${method}`, ...args)
  // The two hyphens keep gdbus from reading -1 as an option; as a depth, -1 asks for all levels.
  const layout = await menu('GetLayout', '0', '--', '-1', '[]')
  expect(layout).toContain("(1, {'label': <'my__bot'>}, @av [])")
  expect(layout).toContain("'An hour'")
  await menu('AboutToShow', '0')
  expect(shown).toHaveBeenCalledOnce()

  // The new item gets id 5, as 1 to 4 went to the first menu. A click on 1 therefore still reaches
  // `open`, as for a person who has the old menu before them.
  tray.setMenu([{ label: 'Quit', click: quit }])
  await menu('Event', '1', 'clicked', '<0>', 'uint32 0')
  expect([open.mock.calls.length, quit.mock.calls.length]).toEqual([1, 0])
  tray.destroy()
  bar.close()
})
