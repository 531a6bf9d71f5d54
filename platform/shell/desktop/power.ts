/*
 * Reports suspend, resume, lock and unlock, and keeps the computer awake on request. Events come
 * from one gdbus monitor on Linux, whose lines readSignal translates and whose changes fire the
 * matching emitter. Blockers are helper processes that hold the system awake while they run, kept
 * by id until they are stopped.
 */
import type { ChildProcess } from 'node:child_process'

import { Emitter, type Event } from '../../base/event.ts'
import type { ShellPower } from '../api.ts'
import { startHelper } from './helper.ts'
import { idleSeconds } from './idleTime.ts'
import { isInstalled } from './runTool.ts'

type Change = 'suspend' | 'resume' | 'lock' | 'unlock'

export function createPower(name: string): ShellPower {
  const changes = { suspend: new Emitter<void>(), resume: new Emitter<void>(), lock: new Emitter<void>(), unlock: new Emitter<void>() }
  const blockers = new Map<number, ChildProcess>()
  let lastBlocker = 0
  let watching = false
  /** The system is only watched for somebody who listens. */
  const watched = (change: Change): Event<void> => (listener) => {
    // The first listener of any of the four events starts the one monitor that serves them all,
    // and it is started only once.
    if (!watching) watchSystem((seen) => changes[seen].fire())
    watching = true
    return changes[change].event(listener)
  }
  return {
    onSuspend: watched('suspend'),
    onResume: watched('resume'),
    onLock: watched('lock'),
    onUnlock: watched('unlock'),
    onAc: new Emitter<void>().event,
    onBattery: new Emitter<void>().event,
    isOnBattery() {
      throw new Error('unknown')
    },
    // Who waits for a usable session must not wait for ever where the system tells nothing.
    idleState: () => 'active',
    idleSeconds,
    startBlocker(kind) {
      // A platform without a blocker gives an empty list, so command is undefined and the call
      // throws.
      const [command, ...args] = blockerCommand(kind, name)
      if (command === undefined || !isInstalled(command)) throw new Error('unsupported')
      // Ids start at 1 and are not used again, so stopping an old one can't end a newer blocker.
      blockers.set(++lastBlocker, startHelper(command, args))
      return lastBlocker
    },
    stopBlocker(id) {
      // Closing the input ends the helper shell's read, after which it kills the command. An
      // unknown id does nothing.
      blockers.get(id)?.stdin?.end()
      blockers.delete(id)
    },
  }
}

function blockerCommand(kind: 'suspend' | 'display', name: string): string[] {
  if (process.platform === 'darwin') return ['caffeinate', kind === 'display' ? '-d' : '-i']
  if (process.platform !== 'linux') return []
  const what = kind === 'display' ? 'idle:sleep' : 'sleep'
  // systemd-inhibit holds its lock for as long as the command it runs, hence a sleep without end.
  return ['systemd-inhibit', `--what=${what}`, `--who=${name}`, '--why=Work in progress', 'sleep', 'infinity']
}

function watchSystem(onChange: (change: Change) => void): void {
  if (process.platform !== 'linux' || !isInstalled('gdbus')) return
  startHelper('gdbus', ['monitor', '--system', '--dest', 'org.freedesktop.login1'], (line) => {
    const change = readSignal(line)
    if (change) onChange(change)
  })
}

/** A signal of the login manager as `gdbus monitor` prints it. */
export function readSignal(line: string): Change | undefined {
  // A line with "login1.Manager.PrepareForSleep (true,)" gives the argument "true", which is
  // suspend; "false" comes after waking. Lock and Unlock have empty brackets, which match too.
  // Other lines leave signal undefined.
  const [, signal, argument] = /login1\.(Manager\.PrepareForSleep|Session\.Lock|Session\.Unlock) \((\w*)/.exec(line) ?? []
  if (signal === 'Manager.PrepareForSleep') return argument === 'true' ? 'suspend' : 'resume'
  if (signal === 'Session.Lock') return 'lock'
  return signal === 'Session.Unlock' ? 'unlock' : undefined
}
