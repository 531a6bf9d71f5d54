import { readFile } from 'node:fs/promises'
import { connect } from 'node:net'
import { join } from 'node:path'

import { sleep } from '../../base/wait.ts'

/**
 * Where a test runner joins the windows of an application that was started with `VESKBOT_DEVTOOLS=1`, for example by
 * playwright-core's `chromium.connectOverCDP`. Waits until they can be joined; `folder` is the application's data folder.
 */
export async function devToolsAddress(folder: string, signal?: AbortSignal): Promise<string> {
  for (;;) {
    const [port, path] = (await readFile(join(folder, 'chromium', 'DevToolsActivePort'), 'utf8').catch(() => '')).split('\n')
    // The file of an earlier start stays behind, and leads nowhere.
    if (port && path && await isListening(Number(port))) return `ws://127.0.0.1:${port}${path}`
    await sleep(50, signal)
  }
}

function isListening(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(port, '127.0.0.1')
    socket.once('connect', () => {
      socket.destroy()
      resolve(true)
    })
    socket.once('error', () => resolve(false))
  })
}
