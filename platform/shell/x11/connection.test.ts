/*
 * Starts a virtual X server with a known cookie and opens connections to it with a client
 * authority file that grows during the test. At first the file only has an entry of another host
 * with the same display number, so the connection must be refused. Once this computer's entry is
 * added, the same environment must connect, since the file is read anew at each opening.
 */
import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'

import { expect, test } from 'vitest'

import { isInstalled } from '../desktop/runTool.ts'
import { X11Connection } from './connection.ts'

test.runIf(['Xvfb', 'xauth'].every(isInstalled))('a display is told its own secret, and not that of another computer with as many displays', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'x11-'))
  const [server, client] = [join(folder, 'server'), join(folder, 'client')]
  const add = (file: string, display: string, secret: string) => promisify(execFile)('xauth', ['-q', '-f', file, 'add', display, '.', secret.repeat(32)])
  await add(server, `${hostname()}/unix:0`, 'a')
  const screen = spawn('Xvfb', ['-displayfd', '1', '-auth', server], { stdio: ['ignore', 'pipe', 'ignore'] })
  try {
    // The server picks a free display number and writes it to its standard output, so it is known
    // only from here on.
    const [number] = (await once(screen.stdout, 'data')) as [Buffer]
    const display = `:${String(number).trim()}`
    // The same display number under another address: matching by number alone would send the wrong
    // cookie.
    await add(client, `192.0.2.1${display}`, 'b')
    const env = { DISPLAY: display, XAUTHORITY: client }
    await expect(X11Connection.open(env)).rejects.toThrow('refused')
    await add(client, `${hostname()}/unix${display}`, 'a')
    const connection = await X11Connection.open(env)
    expect(connection.root).toBeGreaterThan(0)
    connection.close()
  } finally {
    screen.kill()
    rmSync(folder, { recursive: true, force: true })
  }
})
