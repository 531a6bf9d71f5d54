/*
 * Tells whether commands can be confined on this machine and, where a package is missing for that,
 * has it installed. An installation ends by checking the state anew, so its answer holds both the
 * outcome of the attempt and what is true afterwards.
 */
import type { PermissionMethods, ProtectionPackage } from '#contract/permissions/methods.ts'
import { installPackage as install, packageInstaller } from '#platform/base/systemPackages.ts'
import { availability } from '#platform/sandbox/sandbox.ts'
import type { Result } from '#contract/rpc/tables.ts'

type Protection = Result<typeof PermissionMethods, 'permissions.commandProtection'>

let isInstalling = false

/** Whether commands are confined, and how the person can get there. */
export async function protection(): Promise<Protection> {
  const state = await availability()
  if (state.available) return { available: true }
  const { reason, missing: [dependency] } = state
  // Without a missing package there is nothing to install, so the reason is all that can be told.
  if (!dependency) return { available: false, reason }
  const installer = await packageInstaller(dependency)
  return {
    available: false, reason, dependency, canInstall: installer?.canAsk ?? false,
    ...(installer && { manualCommand: `sudo ${installer.line.join(' ')}` }),
  }
}

/** The system asks the person for the administrator's password; nobody else sees it. */
export async function installPackage(dependency: ProtectionPackage): Promise<Protection> {
  if (isInstalling) return { ...(await protection()), outcome: 'busy' }
  const installer = await packageInstaller(dependency)
  if (!installer) return { ...(await protection()), outcome: 'failed' }
  isInstalling = true
  try {
    const outcome = await install(installer)
    return { ...(await protection()), outcome }
  } finally {
    // Cleared also when the installer throws, or later attempts in this process would be told
    // 'busy'.
    isInstalling = false
  }
}
