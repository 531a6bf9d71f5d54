/*
 * Runs a real overlay on a virtual X screen and judges it by the colours of single pixels. The
 * page is green and the bare screen black, so a green pixel means that the overlay covers that
 * place. The test waits for the page, shows the overlay, moves the work area and hides the overlay
 * again.
 */
import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { promisify } from 'node:util'

import { expect, test, vi } from 'vitest'

import { isInstalled } from '../desktop/runTool.ts'
import { createTestShell } from '../testing/testWindow.ts'

vi.setConfig({ testTimeout: 60_000 })

/** The colour at a place of the screen. */
async function colorAt(x: number, y: number): Promise<string | undefined> {
  const { stdout } = await promisify(execFile)('import', ['-window', 'root', '-crop', `1x1+${x}+${y}`, '-depth', '8', 'txt:-'])
  return /#\w{6}/.exec(stdout)?.[0]
}

test.runIf(['Xvfb', 'import', 'xprop'].every(isInstalled))('an overlay shows just what it is told, at the top and without a frame', async () => {
  const screen = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1000x600x24'], { stdio: ['ignore', 'pipe', 'ignore'] })
  // The server picks a free display number and writes it to stdout once it takes connections, so
  // nothing may connect before this.
  const [number] = (await once(screen.stdout, 'data')) as [Buffer]
  vi.stubEnv('DISPLAY', `:${String(number).trim()}`)
  vi.stubEnv('WAYLAND_DISPLAY', undefined)
  vi.stubEnv('XDG_SESSION_TYPE', 'x11')
  const fixture = createTestShell('<body style="background:#00ff00"><script>addEventListener("load", () => api.ready())</script>')
  try {
    const overlay = await fixture.shell.createOverlay({
      title: 'Fixture',
      width: 600,
      height: 200,
      gap: 10,
      radius: 20,
      backgroundColor: '#00ff00',
      pages: fixture.folder,
      bridge: { page: '', privileged: `shellBridge.expose('api', { ready: () => shellBridge.send('ready') })`, argv: [] },
    })
    const ready = new Promise((resolve) => overlay.window.on('ready', resolve))
    await overlay.window.load('index.html')
    await ready
    // A loaded page alone must put nothing on the screen.
    await vi.waitFor(async () => expect(await colorAt(500, 30)).toBe('#000000'), 20_000)
    overlay.show({ width: 400, height: 40 })
    await vi.waitFor(async () => expect(await colorAt(500, 30)).toBe('#00FF00'), 20_000)
    // The window is 600 wide on a screen of 1000, so it starts at x 200; the shown 400 are centred
    // from 300 to 700, and from 10 to 50 down. The corner point lies inside that box but outside
    // its radius of 20.
    const places = { above: [500, 9], top: [500, 11], bottom: [500, 48], below: [500, 51], beside: [299, 30], left: [301, 30], corner: [301, 11] }
    const seen: string[] = []
    for (const [name, [x = 0, y = 0]] of Object.entries(places)) if ((await colorAt(x, y)) === '#00FF00') seen.push(name)
    expect(seen).toEqual(['top', 'bottom', 'left'])
    // A panel has come to the upper edge of the screen.
    await promisify(execFile)('xprop', ['-root', '-f', '_NET_WORKAREA', '32c', '-set', '_NET_WORKAREA', '0, 100, 1000, 500'])
    await vi.waitFor(async () => expect([await colorAt(500, 30), await colorAt(500, 130)]).toEqual(['#000000', '#00FF00']), 20_000)
    overlay.hide()
    await vi.waitFor(async () => expect(await colorAt(500, 130)).toBe('#000000'), 20_000)
  } finally {
    await fixture.dispose()
    vi.unstubAllEnvs()
    screen.kill()
  }
})
