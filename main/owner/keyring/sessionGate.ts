import type { ShellPower } from '#platform/shell/api.ts'

const AFTER_START_MS = 30_000
const SETTLED_MS = 3_000
const IDLE_SECONDS = 1

/** Tells when the login session is settled enough for its key ring: asked too early, that may hang or ask for a password. */
export interface KeyringSessionGate {
  readonly ready: boolean
  /** The session was locked, or another took the screen. */
  inactive(): void
  active(): void
  /** The computer woke up. */
  resume(): void
}

export interface SessionGateOptions {
  readonly platform: NodeJS.Platform
  readonly power: Pick<ShellPower, 'idleState'>
  /** Nobody started the owner but the login itself, which is still going on. */
  readonly launchedAtLogin: boolean
}

export function createKeyringSessionGate({ platform, power, launchedAtLogin }: SessionGateOptions): KeyringSessionGate {
  const createdAt = performance.now()
  let isInactive = false
  let woke = false
  let settledSince: number | undefined

  const isSettled = (): boolean => {
    const state = power.idleState(IDLE_SECONDS)
    return launchedAtLogin || woke ? state === 'active' || state === 'idle' : state !== 'locked'
  }
  const change = (inactive: boolean): void => {
    isInactive = inactive
    settledSince = undefined
  }

  return {
    get ready() {
      if (platform === 'win32') return true
      const settled = isSettled()
      if (settled) woke = false
      if (isInactive || !settled) {
        settledSince = undefined
        return false
      }
      if (!launchedAtLogin) return true
      const now = performance.now()
      settledSince ??= now
      return now - createdAt >= AFTER_START_MS && now - settledSince >= SETTLED_MS
    },
    inactive: () => change(true),
    active: () => change(false),
    resume() {
      change(false)
      woke = platform === 'darwin'
    },
  }
}
