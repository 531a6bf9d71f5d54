/*
 * Shows notifications on Linux by running one notify-send for each and turning what the process
 * does into events: output means a click, exit code 0 a close, and another ending or a failed
 * start a failure.
 */
import { spawn } from 'node:child_process'

import { Emitter } from '../../base/event.ts'
import type { ShellNotifications } from '../api.ts'
import { isInstalled } from './runTool.ts'

export function createNotifications(name: string): ShellNotifications {
  return {
    get supported() {
      // Worked out anew at each read, so a changed environment counts.
      return process.platform === 'linux' && Boolean(process.env['DBUS_SESSION_BUS_ADDRESS']) && isInstalled('notify-send')
    },
    show({ title, body }) {
      const clicked = new Emitter<void>()
      const closed = new Emitter<void>()
      const failed = new Emitter<string>()
      // It waits for the person and prints the action that they chose.
      const notice = spawn('notify-send', [`--app-name=${name}`, '--wait', '--action=default=Open', '--', title, body], {
        stdio: ['ignore', 'pipe', 'ignore'],
      })
      notice.unref()
      // Only one action is offered, so any output means that it was chosen and the text needn't be
      // read.
      notice.stdout.on('data', () => clicked.fire())
      notice.on('error', (error) => failed.fire(error.message))
      notice.on('exit', (code) => (code === 0 ? closed.fire() : failed.fire(`notify-send ended with ${String(code)}`)))
      return { onClick: clicked.event, onClose: closed.event, onFailed: failed.event, close: () => void notice.kill('SIGINT') }
    },
  }
}
