import { Emitter } from '../../base/event.ts'
import type { ShellPower } from '../api.ts'

export function createPower(): ShellPower {
  const silent = new Emitter<void>().event
  return {
    onSuspend: silent,
    onResume: silent,
    onLock: silent,
    onUnlock: silent,
    onAc: silent,
    onBattery: silent,
    isOnBattery() {
      throw new Error('unknown')
    },
    // Who waits for a usable session must not wait for ever where the system tells nothing.
    idleState: () => 'active',
    idleSeconds: () => undefined,
    startBlocker() {
      throw new Error('unsupported')
    },
    stopBlocker() {},
  }
}
