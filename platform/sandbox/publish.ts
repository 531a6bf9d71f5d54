import { createServer, type Server } from 'node:net'
import { type Duplex, pipeline } from 'node:stream'

import { errorCode } from '../base/systemError.ts'

/** Listens on this computer for one port of a sandbox, under the same number if nobody else has it. */
export async function publish(port: number, connect: (port: number) => Promise<Duplex>): Promise<Server> {
  const server = createServer((client) => {
    client.on('error', () => client.destroy())
    connect(port).then(
      (inside) => pipeline(client, inside, client, () => {}),
      () => client.destroy(),
    )
  })
  try {
    await listen(server, port)
  } catch (error) {
    if (errorCode(error) !== 'EADDRINUSE' && errorCode(error) !== 'EACCES') throw error
    await listen(server, 0)
  }
  return server
}

async function listen(server: Server, port: number): Promise<void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>()
  server.once('error', reject).listen(port, '127.0.0.1', resolve)
  await promise
  server.off('error', reject)
}
