import { Emitter } from '../../base/event.ts'
import type { ShellTray } from '../api.ts'
import { StatusItem } from './statusItem.ts'

export function createTray(name: string): ShellTray {
  const address = process.env['DBUS_SESSION_BUS_ADDRESS']
  return process.platform === 'linux' && address ? new StatusItem(name, address) : hiddenTray()
}

/** Takes what it is told and shows nothing: the window's entry in the task bar and a second launch lead back instead. */
const hiddenTray = (): ShellTray => ({
  onAboutToShow: new Emitter<void>().event,
  onClick: new Emitter<void>().event,
  setImage() {},
  setToolTip() {},
  setMenu() {},
  destroy() {},
})
