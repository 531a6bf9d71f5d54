import { fork } from 'node:child_process'

import { Emitter } from '../../base/event.ts'
import type { ForkOptions, ShellChild, ShellPort } from '../api.ts'
import { PortWire, type WireMessage } from '../ports/wire.ts'

export function forkChild(options: ForkOptions): ShellChild {
  const child = fork(options.entry, [], {
    env: options.env,
    execArgv: [`--title=${options.name}`],
    serialization: 'advanced',
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
  })
  const spawned = new Emitter<void>()
  const received = new Emitter<unknown>()
  const failed = new Emitter<Error>()
  const exited = new Emitter<number>()
  const wire = new PortWire((message) => {
    // The callback keeps a broken pipe from ending this process: the child's exit tells the same.
    if (child.connected) child.send(message, () => {})
  })
  child.on('spawn', () => spawned.fire())
  child.on('error', (error) => failed.fire(error))
  child.on('message', (message) => {
    const own = wire.receive(message as WireMessage)
    if (own) received.fire(own.message)
  })
  // Unlike "exit", "close" waits until the channel has given the child's last message; it also follows a failed spawn.
  child.on('close', (code) => {
    wire.close()
    exited.fire(code ?? 1)
  })
  return {
    get pid() {
      return child.pid
    },
    onSpawn: spawned.event,
    onMessage: received.event,
    onError: failed.event,
    onExit: exited.event,
    post: (message: unknown, ports?: readonly ShellPort[]) => wire.post(message, ports),
    kill: () => child.kill('SIGKILL'),
  }
}
