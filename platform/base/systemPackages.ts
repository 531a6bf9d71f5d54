import { execFile } from 'node:child_process'

import { findProgram } from './findProgram.ts'

/** How each system's package manager installs something without asking back. */
const INSTALLERS: readonly (readonly [program: string, ...args: string[]])[] = [
  ['apt-get', 'install', '-y'], ['dnf', 'install', '-y'], ['pacman', '-S', '--noconfirm'], ['zypper', '--non-interactive', 'install'], ['apk', 'add'],
]
const SYSTEM_PATH = '/usr/bin:/bin:/usr/sbin:/sbin'

export interface PackageInstaller {
  /** What the system runs. */
  readonly line: readonly string[]
  /** Whether the system can ask the person for the administrator's password here; nobody else sees it. */
  readonly canAsk: boolean
}

/** Nothing on a system without a package manager that is known here. */
export async function packageInstaller(name: string): Promise<PackageInstaller | undefined> {
  for (const [program, ...args] of INSTALLERS) {
    if (await findProgram(program, SYSTEM_PATH)) return { line: [program, ...args, name], canAsk: (await authorizer()) !== undefined }
  }
  return undefined
}

/** Nothing interrupts an installation, as half of one is worse than none. */
export async function installPackage({ line }: PackageInstaller): Promise<'installed' | 'denied' | 'failed'> {
  const authorized = await authorizer()
  if (!authorized) return 'failed'
  const [program = '', ...args] = [...authorized, ...line]
  const code = await new Promise<number>((resolve) => {
    const child = execFile(program, args, { env: { PATH: SYSTEM_PATH, DEBIAN_FRONTEND: 'noninteractive', ...display() } }, (error) => resolve(error ? child.exitCode ?? 1 : 0))
  })
  // What the system's own question answers when it was closed or refused.
  return code === 0 ? 'installed' : code === 126 || code === 127 ? 'denied' : 'failed'
}

/** What gives a command the administrator's rights; nothing is needed by one who has them. */
async function authorizer(): Promise<string[] | undefined> {
  if (process.getuid?.() === 0) return []
  const program = await findProgram('pkexec', SYSTEM_PATH)
  return program === undefined ? undefined : [program]
}

const display = (): Record<string, string> =>
  Object.fromEntries(Object.entries(process.env).flatMap(([name, value]) => (/^(?:DISPLAY|WAYLAND_DISPLAY|XAUTHORITY|XDG_RUNTIME_DIR|DBUS_SESSION_BUS_ADDRESS|LANG)$/.test(name) && value ? [[name, value]] : [])))
