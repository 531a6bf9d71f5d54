import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { LoginManagement } from '#contract/wire/ownerState.ts'
import { type BackgroundPreferences, type BackgroundPreferencesPatch, BackgroundPreferencesSchema } from '#contract/wire/preferences.ts'

import type { LoginManager } from './login/loginManager.ts'

export interface PreferenceContext {
  platform: NodeJS.Platform
  manager: LoginManager
  /** Stores the whole record and gives it back as stored. */
  write: (preferences: BackgroundPreferences) => Promise<BackgroundPreferences>
}

export interface AppliedPreferences {
  preferences: BackgroundPreferences
  management: LoginManagement
}

export const canRunWithoutWindow = (platform: NodeJS.Platform): boolean => platform === 'darwin' || platform === 'win32'

/** Changes the stored preferences and the system's start at login together, so that both always say the same. */
export async function applyBackgroundPreferences(
  previous: BackgroundPreferences,
  patch: BackgroundPreferencesPatch & Pick<BackgroundPreferences, 'loginDefaultApplied'>,
  { platform, manager, write }: PreferenceContext,
): Promise<AppliedPreferences> {
  const next = BackgroundPreferencesSchema.parse({ ...previous, ...patch })
  const changesLogin = next.startAtLogin !== previous.startAtLogin
  const managesLogin = changesLogin || patch.startAtLogin !== undefined
  const management = await manager.query()
  if (
    (patch.exitBehavior === 'continue' && !canRunWithoutWindow(platform)) ||
    (managesLogin && next.startAtLogin && !management.available)
  ) {
    throw new RpcError(RpcErrorCodes.unsupported, 'background_platform_unavailable')
  }
  const registers = managesLogin && (changesLogin || (next.startAtLogin && !management.enabled))
  if (registers) await setLogin(manager, next.startAtLogin)
  try {
    const preferences = await write(next)
    return { preferences, management: await manager.query() }
  } catch (error) {
    if (registers) await setLogin(manager, previous.startAtLogin)
    throw error
  }
}

/** Decides the first start at login of a new installation, and repairs a registration that was lost since. */
export async function applyLoginPolicy(
  preferences: BackgroundPreferences,
  onboardingCompleted: boolean,
  context: PreferenceContext,
): Promise<AppliedPreferences & { defaulted: boolean }> {
  const { platform, manager } = context
  const management = await manager.query()
  if (!management.available) return { preferences, management, defaulted: false }
  if (!preferences.loginDefaultApplied) {
    const defaults = !onboardingCompleted && platform !== 'linux'
    const patch = { loginDefaultApplied: true, ...(defaults && { startAtLogin: true }) }
    const applied = await applyBackgroundPreferences(preferences, patch, context)
    return { ...applied, defaulted: defaults && applied.preferences.startAtLogin }
  }
  if (preferences.startAtLogin && !management.enabled) {
    await setLogin(manager, true)
    return { preferences, management: await manager.query(), defaulted: false }
  }
  return { preferences, management, defaulted: false }
}

/**
 * A service that the person has stopped stays away at the next login, too, until the application starts it again and its
 * login policy restores the registration. Gives what is left to do when the owner has ended its work.
 */
export async function quiesceLogin(
  { startAtLogin }: BackgroundPreferences,
  { platform, manager }: Pick<PreferenceContext, 'platform' | 'manager'>,
): Promise<(() => Promise<void>) | undefined> {
  if (platform !== 'darwin') return undefined
  const { available, registered } = await manager.query()
  if (!available || !(startAtLogin || registered)) return undefined
  await setLogin(manager, false)
  return () => manager.unregister(AbortSignal.timeout(DISABLE_MS))
}

const REGISTER_MS = 20_000
const DISABLE_MS = 10_000

function setLogin(manager: LoginManager, startAtLogin: boolean): Promise<void> {
  return startAtLogin ? manager.register(AbortSignal.timeout(REGISTER_MS)) : manager.disableLogin(AbortSignal.timeout(DISABLE_MS))
}
