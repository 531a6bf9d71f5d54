import { randomUUID } from 'node:crypto'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { text } from 'node:stream/consumers'

/** The shortest limit of a socket's path among the systems, its closing zero included. */
const SOCKET_PATH_BYTES = 104
const DELIVERY_MS = 3_000

const addressFile = (folder: string): string => join(folder, 'instance.address')

/** Listens for the command lines of later launches. The address stands in a file that only this user can read. */
export function receiveLaunches(folder: string, onLaunch: (argv: string[]) => void): () => void {
  const address = socketAddress(folder)
  const server = createServer((socket) => {
    socket.on('error', () => socket.destroy())
    text(socket).then((line) => {
      const argv: unknown = JSON.parse(line)
      if (Array.isArray(argv) && argv.every((item) => typeof item === 'string')) onLaunch(argv)
    }).catch(() => socket.destroy())
  })
  server.on('error', () => server.close())
  server.listen(address)
  server.unref()
  writeFileSync(addressFile(folder), address, { mode: 0o600 })
  return () => {
    server.close()
    if (process.platform !== 'win32' && dirname(address) !== folder) rmSync(dirname(address), { recursive: true, force: true })
  }
}

/** Gives this launch's command line to the process that holds the folder; a holder that doesn't answer misses it. */
export function sendLaunch(folder: string, argv: readonly string[]): Promise<void> {
  const { promise, resolve } = Promise.withResolvers<void>()
  let address: string
  try {
    address = readFileSync(addressFile(folder), 'utf8')
  } catch {
    return Promise.resolve()
  }
  const socket = connect(address, () => socket.end(JSON.stringify(argv)))
  socket.setTimeout(DELIVERY_MS, () => socket.destroy())
  socket.on('error', () => socket.destroy())
  socket.on('close', () => resolve())
  socket.resume()
  return promise
}

function socketAddress(folder: string): string {
  if (process.platform === 'win32') return `\\\\.\\pipe\\${randomUUID()}`
  const beside = join(folder, 'instance.socket')
  if (Buffer.byteLength(beside) >= SOCKET_PATH_BYTES) return join(mkdtempSync(join(tmpdir(), 'instance-')), 'socket')
  // A holder that was killed leaves its socket behind; whoever holds the lock may remove it.
  rmSync(beside, { force: true })
  return beside
}
