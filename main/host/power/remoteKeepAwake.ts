/*
 * Gives one launch of the brain a lease of its own, separate from the one for routines, so that
 * ending either leaves the other alone. Each call replaces the wish before it, and a wish that is
 * not renewed lapses after ninety seconds.
 */
import type { KeepAwakeStatus } from '#contract/routines/power.ts'

import type { BrainLaunch, Host } from '../host.ts'
import { PowerLease } from './powerLease.ts'

const LEASE_MS = 90_000
const LEASE_ID = '5c0f3e0e-6b1d-4a53-9f5e-0d3c2f6a7b18'

/** Keeps the computer awake for remote devices, as long as this brain renews its wish. */
export function remoteKeepAwake({ shell, logger }: Host, { epoch, ended }: BrainLaunch): (enabled: boolean) => KeepAwakeStatus {
  const lease = new PowerLease({ blocker: shell.power, warn: () => logger.warn({ module: 'remote', event: 'power_failed' }) })
  // A signal that is already aborted fires no event, so a lease begun now would not be ended by
  // the listener below.
  if (!ended.aborted) lease.begin(epoch)
  ended.addEventListener('abort', () => lease.end(), { once: true })
  return (enabled) => {
    // "running" is not subject to the limit on waiting work, so renewals can go on without end.
    const wish = enabled ? { mode: 'always', reason: 'running' } as const : { mode: 'never', reason: 'none' } as const
    return lease.request(epoch, { ...wish, leaseId: LEASE_ID, leaseMs: LEASE_MS }).status
  }
}
