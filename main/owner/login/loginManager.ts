import { createHash } from 'node:crypto'

import type { LoginManagement } from '#contract/wire/ownerState.ts'

/** The system's registration that starts the owner at login. */
export interface LoginManager {
  /** Never fails: the answer tells what went wrong. */
  query: () => Promise<LoginManagement>
  register: (signal: AbortSignal) => Promise<void>
  /** Leaves a running owner running. */
  disableLogin: (signal: AbortSignal) => Promise<void>
  /** May end a running owner that the system has started. */
  unregister: (signal: AbortSignal) => Promise<void>
}

/** Names the registration of one data folder; each has its own. */
export const loginLabel = (dataDir: string): string =>
  `org.veskbot.background.${createHash('sha256').update(dataDir).digest('hex').slice(0, 16)}`

const kinds: Partial<Record<NodeJS.Platform, LoginManagement['kind']>> = {
  darwin: 'launchd',
  win32: 'task-scheduler',
  linux: 'xdg-autostart',
}

/** What is said where the system has not answered yet, or can't be asked. */
export function unknownLoginManagement(platform: NodeJS.Platform, reason: LoginManagement['reason'] = 'query_failed'): LoginManagement {
  return { kind: kinds[platform] ?? 'systemd-user', available: false, registered: null, enabled: null, reason }
}
