import type { ChildProcess } from 'node:child_process'
import type { Duplex } from 'node:stream'

import type { ListeningPort } from './sandbox.types.ts'

/** A command that runs in the system's own kind of sandbox. */
export interface ConfinedProcess {
  /** Its output carries both streams of the command. */
  readonly child: ChildProcess
  /** Asks everything that the command started to end. */
  terminate(): Promise<void>
  /** Ends everything that the command started, whether it wants to or not. */
  kill(): Promise<void>
  ports(): Promise<ListeningPort[]>
  /** Those that may go on when this process is killed. */
  processes(): Promise<number[]>
  /** A connection to one of the ports, where the command has a network of its own. */
  readonly connect?: (port: number) => Promise<Duplex>
  /** Why the command never started, once the process has ended; nothing when it did. */
  startFailure(): string | undefined
  /** Closes what was opened for the command, after its end. */
  dispose(): void
}
