import type { LoginManagement } from '#contract/wire/ownerState.ts'

/** The system's registration that starts the owner at login. */
export interface LoginManager {
  query: () => Promise<LoginManagement>
  register: (signal: AbortSignal) => Promise<void>
  /** Leaves a running owner running. */
  disableLogin: (signal: AbortSignal) => Promise<void>
}

const kinds: Partial<Record<NodeJS.Platform, LoginManagement['kind']>> = {
  darwin: 'launchd',
  win32: 'task-scheduler',
  linux: 'xdg-autostart',
}

/** What is said as long as the system has not answered. */
export function unknownLoginManagement(platform: NodeJS.Platform): LoginManagement {
  return { kind: kinds[platform] ?? 'systemd-user', available: false, registered: null, enabled: null, reason: 'query_failed' }
}

/** Stands in where nothing can register the owner: the preference for it is then refused. */
export function unavailableLoginManager(platform: NodeJS.Platform): LoginManager {
  const refuse = (): Promise<void> => Promise.reject(new Error('background_platform_unavailable'))
  return {
    query: () => Promise.resolve({ ...unknownLoginManagement(platform), reason: 'manager_unavailable' }),
    register: refuse,
    disableLogin: refuse,
  }
}
