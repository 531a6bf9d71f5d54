import { Emitter } from '../../base/event.ts'
import type { ShellTray } from '../api.ts'

/** Takes what it is told and shows nothing: the window's entry in the task bar and a second launch lead back instead. */
export const createTray = (): ShellTray => ({
  onAboutToShow: new Emitter<void>().event,
  onClick: new Emitter<void>().event,
  setImage() {},
  setToolTip() {},
  setMenu() {},
  destroy() {},
})
