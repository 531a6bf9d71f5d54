import { execFile } from 'node:child_process'

import type { PermissionMethods, ProtectionPackage } from '#contract/permissions/methods.ts'
import { findProgram } from '#platform/base/findProgram.ts'
import { availability } from '#platform/sandbox/sandbox.ts'
import type { Result } from '#contract/rpc/tables.ts'

type Protection = Result<typeof PermissionMethods, 'permissions.commandProtection'>

/** How each system's package manager installs something without asking back. */
const INSTALLERS: readonly (readonly [program: string, ...args: string[]])[] = [
  ['apt-get', 'install', '-y'], ['dnf', 'install', '-y'], ['pacman', '-S', '--noconfirm'], ['zypper', '--non-interactive', 'install'], ['apk', 'add'],
]

let isInstalling = false

/** Whether commands are confined, and how the person can get there. */
export async function protection(): Promise<Protection> {
  const state = await availability()
  if (state.available) return { available: true }
  const { reason, missing: [dependency] } = state
  if (!dependency) return { available: false, reason }
  const command = await installCommand(dependency)
  return {
    available: false, reason, dependency,
    canInstall: command !== undefined && (await authorizer()) !== undefined,
    ...(command && { manualCommand: `sudo ${command.join(' ')}` }),
  }
}

/** The system asks the person for the administrator's password; nobody else sees it. */
export async function installPackage(dependency: ProtectionPackage, signal: AbortSignal): Promise<Protection> {
  if (isInstalling) return { ...(await protection()), outcome: 'busy' }
  const [command, authorized] = await Promise.all([installCommand(dependency), authorizer()])
  if (!command || !authorized) return { ...(await protection()), outcome: 'failed' }
  isInstalling = true
  try {
    const [program = '', ...args] = [...authorized, ...command]
    const code = await exitCode(program, args, signal)
    // What the system's own question answers when it was closed or refused.
    const outcome = code === 0 ? 'installed' : code === 126 || code === 127 ? 'denied' : 'failed'
    return { ...(await protection()), outcome }
  } finally {
    isInstalling = false
  }
}

async function installCommand(dependency: ProtectionPackage): Promise<string[] | undefined> {
  for (const [program, ...args] of INSTALLERS) {
    if (await findProgram(program, SYSTEM_PATH)) return [program, ...args, dependency]
  }
  return undefined
}

const SYSTEM_PATH = '/usr/bin:/bin:/usr/sbin:/sbin'

/** What gives a command the administrator's rights; nothing is needed by one who has them. */
async function authorizer(): Promise<string[] | undefined> {
  if (process.getuid?.() === 0) return []
  const program = await findProgram('pkexec', SYSTEM_PATH)
  return program === undefined ? undefined : [program]
}

const exitCode = (program: string, args: readonly string[], signal: AbortSignal): Promise<number> =>
  new Promise((resolve) => {
    const child = execFile(program, args, { signal, env: { PATH: SYSTEM_PATH, DEBIAN_FRONTEND: 'noninteractive', ...display() } }, (error) => resolve(error ? child.exitCode ?? 1 : 0))
  })

const display = (): Record<string, string> =>
  Object.fromEntries(Object.entries(process.env).flatMap(([name, value]) => (/^(?:DISPLAY|WAYLAND_DISPLAY|XAUTHORITY|XDG_RUNTIME_DIR|DBUS_SESSION_BUS_ADDRESS|LANG)$/.test(name) && value ? [[name, value]] : [])))
