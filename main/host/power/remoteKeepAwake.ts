import type { KeepAwakeStatus } from '#contract/routines/power.ts'
import type { ShellPower } from '#platform/shell/api.ts'

import type { Logger } from '../../log/logger.ts'
import { PowerLease } from './powerLease.ts'

const LEASE_MS = 90_000
const LEASE_ID = '5c0f3e0e-6b1d-4a53-9f5e-0d3c2f6a7b18'

/** Keeps the computer awake for remote devices, as long as the brain renews its wish. */
export class RemoteKeepAwake {
  readonly #lease: PowerLease

  constructor(blocker: ShellPower, logger: Logger) {
    this.#lease = new PowerLease({ blocker, warn: () => logger.warn({ module: 'remote', event: 'power_failed' }) })
  }

  begin(epoch: number): void {
    this.#lease.begin(epoch)
  }

  end(): void {
    this.#lease.end()
  }

  request(epoch: number, enabled: boolean): KeepAwakeStatus {
    const wish = enabled ? { mode: 'always', reason: 'running' } as const : { mode: 'never', reason: 'none' } as const
    return this.#lease.request(epoch, { ...wish, leaseId: LEASE_ID, leaseMs: LEASE_MS }).status
  }
}
