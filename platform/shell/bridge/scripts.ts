/*
 * Turns the bridge's functions into two script texts, one for each world, both followed by the
 * script given for that world. Functions are embedded as their source, so whatever they need must
 * reach them as arguments. The halves meet through two event names made anew at each call and
 * crossed over: what is `here` for one is `there` for the other.
 */
import { randomUUID } from 'node:crypto'

import type { BridgeScripts } from '../api.ts'
import { openBorder } from './border.ts'
import { PIECE_LENGTH } from './messages.ts'
import { pack, unpack } from './pack.ts'
import { defineGlobal } from './page.ts'
import { createBridge, type PrivilegedOptions } from './privileged.ts'
import type { ShellBridge } from './types.ts'
import { watchWindow } from './watchWindow.ts'

/** The isolated world in which the privileged halves run, and the names in it that the process uses. */
export const PRIVILEGED_WORLD = 'shell'
/**
 * The privileged script reads this as a bare name when it starts, so the function must exist in
 * that world by then.
 */
export const BINDING = 'shellDeliver'
export const INBOX = 'shellInbox'

const displayVariables = ['DISPLAY', 'WAYLAND_DISPLAY', 'XDG_SESSION_TYPE']

/** The two scripts that run before a document's own. Sub-frames and documents of other origins get none of it. */
export function bridgeSources({ page, privileged, argv }: BridgeScripts, origin: string): { page: string; privileged: string } {
  const [pageEvents, privilegedEvents] = [randomUUID(), randomUUID()]
  const options: PrivilegedOptions = {
    argv,
    platform: platform(),
    env: Object.fromEntries(displayVariables.flatMap((name) => (process.env[name] ? [[name, process.env[name]]] : []))),
    here: privilegedEvents,
    there: pageEvents,
    pieceLength: PIECE_LENGTH,
  }
  const border = String(openBorder)
  // The runtime has a block of its own, which keeps its `bridge` and `inbox` constants from
  // clashing with names in the script after it.
  const inMainFrame = (runtime: string, script: string): string =>
    `if (window === window.top && location.origin === '${origin}') {\n{ ${runtime} }\n${script}\n}`
  return {
    page: inMainFrame(`(${border})({ here: '${pageEvents}', there: '${privilegedEvents}', offer: ${String(defineGlobal)} })`, page),
    privileged: inMainFrame(
      `const { bridge, inbox } = (${String(createBridge)})(${JSON.stringify(options)}, {
        openBorder: ${border}, pack: ${String(pack)}, unpack: ${String(unpack)}, deliver: ${BINDING},
        watchWindow: ${String(watchWindow)} })
      Object.assign(globalThis, { shellBridge: bridge, ${INBOX}: inbox })`,
      privileged,
    ),
  }
}

/**
 * Any system other than macOS and Windows counts as `linux`, `freebsd` for example.
 */
function platform(): ShellBridge['platform'] {
  return process.platform === 'darwin' || process.platform === 'win32' ? process.platform : 'linux'
}
