/*
 * Chooses how the owner is registered to start at login, by the platform and by whether this run
 * may register at all. Callers get a manager in every case, so they need no check of their own.
 */
import { homedir } from 'node:os'

import type { LoginManagement } from '#contract/wire/ownerState.ts'

import { desktopRegistrationSkipReason } from '../../startup/registrationScope.ts'
import { AutostartManager, type AutostartOptions } from './autostartManager.ts'
import { LaunchAgentManager } from './launchAgentManager.ts'
import { type LoginManager, unknownLoginManagement } from './loginManager.ts'

export function createLoginManager(platform: NodeJS.Platform, dev: boolean, options: AutostartOptions): LoginManager {
  const skipped = desktopRegistrationSkipReason({ dev, env: options.env })
  if (skipped) return unavailableManager(platform, skipped === 'development' ? 'unpackaged' : 'data_dir')
  if (platform === 'linux') return new AutostartManager(options)
  // `getuid` does not exist on Windows. A Mac without a user id would also fall through to the
  // refusing manager.
  const userId = process.getuid?.()
  if (platform === 'darwin' && userId !== undefined) return new LaunchAgentManager({ ...options, home: homedir(), userId })
  return unavailableManager(platform, 'platform_unverified')
}

/** Stands in where nothing may register the owner: the preference for it is then refused. */
function unavailableManager(platform: NodeJS.Platform, reason: LoginManagement['reason']): LoginManager {
  // The reason becomes part of the error, as in `background_management_unpackaged`; `query` still
  // resolves with that reason.
  const refuse = (): Promise<never> => Promise.reject(new Error(`background_management_${reason}`))
  return { query: () => Promise.resolve(unknownLoginManagement(platform, reason)), register: refuse, disableLogin: refuse, unregister: refuse }
}
