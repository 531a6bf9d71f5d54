import { readdir, readlink, realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { delimiter, isAbsolute, join } from 'node:path'

import { isInside } from '../base/isInside.ts'
import { unlessMissing } from '../base/systemError.ts'

/** Keys and sign-ins. They stay closed when the home, or a folder in it, is opened as a whole. */
const CREDENTIALS = [
  '.ssh', '.gnupg', '.aws', '.azure', '.kube', '.docker', '.password-store', '.netrc', '.git-credentials', '.npmrc', '.yarnrc.yml', '.pypirc',
  '.pgpass', '.my.cnf', '.vault-token', '.terraform.d', '.terraformrc', '.databrickscfg', '.boto', '.s3cfg', '.oci', '.gem/credentials',
  '.cargo/credentials', '.cargo/credentials.toml', '.m2/settings.xml', '.m2/settings-security.xml', '.gradle/gradle.properties',
  '.bash_history', '.zsh_history', '.python_history', '.node_repl_history', '.psql_history', '.mysql_history',
  '.mozilla', '.thunderbird', '.pki', '.claude', '.claude.json', '.codex', '.gemini', '.cursor', '.copilot',
  '.config/gcloud', '.config/gh', '.config/glab-cli', '.config/hub', '.config/git/credentials', '.config/rclone', '.config/op', '.config/sops',
  '.config/google-chrome', '.config/chromium', '.config/microsoft-edge', '.config/BraveSoftware', '.config/vivaldi', '.config/opera',
  '.config/github-copilot', '.config/doctl', '.config/containers', '.config/Signal', '.config/Slack', '.config/discord',
  '.local/share/keyrings', '.local/share/kwalletd', '.local/share/TelegramDesktop',
  'Library/Keychains', 'Library/Cookies', 'Library/Mail', 'Library/Messages', 'Library/Safari', 'Library/Accounts', 'Library/Application Support',
  'Library/Containers', 'Library/Group Containers', 'Library/Preferences',
]

/** Readable to no ordinary user, but to a sandbox that the system's administrator starts. */
const SYSTEM_SECRETS = [
  '/etc/shadow', '/etc/shadow-', '/etc/gshadow', '/etc/gshadow-', '/etc/ssh', '/etc/ssl/private', '/etc/letsencrypt', '/etc/wireguard',
  '/etc/sudoers', '/etc/sudoers.d', '/etc/krb5.keytab', '/etc/NetworkManager/system-connections', '/etc/wpa_supplicant',
  '/etc/openvpn', '/etc/docker',
]

/** Where people's tool managers keep programs. */
const TOOLS = [
  '.asdf', '.bun', '.cargo', '.deno', '.dotnet', '.fnm', '.ghcup', '.goenv', '.jenv', '.juliaup', '.local/bin', '.local/lib', '.local/share/fnm',
  '.local/share/mise', '.local/share/pnpm', '.local/share/uv', '.local/pipx', '.nix-profile', '.nodenv', '.nvm', '.phpenv', '.proto', '.pyenv',
  '.rbenv', '.rustup', '.rvm', '.sdkman', '.volta', 'go', 'Library/pnpm', 'anaconda3', 'miniconda3', 'miniforge3', '.gitignore_global',
]

/** What starts with the person's next shell or sign-in, and with it whatever was written there. */
const START_FILES = [
  '.bashrc', '.bash_profile', '.bash_login', '.bash_logout', '.profile', '.zshrc', '.zshenv', '.zprofile', '.zlogin', '.zlogout', '.config/fish',
  '.config/autostart', '.config/systemd', '.config/environment.d', '.local/share/applications', '.local/share/systemd', '.xprofile', '.xsessionrc',
  '.gitconfig', '.config/git', '.local/bin', 'bin', 'Library/LaunchAgents',
]

/** Everything that belongs to the system and to nobody. */
const SYSTEM = ['/usr', '/etc', '/opt', '/nix', '/gnu', '/snap', '/run/current-system', '/run/wrappers', '/var/lib/dpkg', '/var/cache/fontconfig']
const SYSTEM_ROOTS = new Set(['bin', 'sbin', 'lib', 'lib32', 'lib64', 'libx32'])
/** Every sandbox has its own of these. */
const OWN_ROOTS = new Set(['dev', 'proc', 'tmp'])

/** What no command may read, whichever folders it was given. */
export const closedPlaces = (): string[] => [...CREDENTIALS.map((name) => join(homedir(), name)), ...SYSTEM_SECRETS]

/** What no command may change, even where the home as a whole is writable. */
export const protectedPlaces = (): string[] => START_FILES.map((name) => join(homedir(), name))

/**
 * Where a command may write that was given these folders. Of the home only folders that show: what shells and the desktop
 * start by themselves is named beside them, also by files that aren't there yet.
 */
export async function writablePlaces(given: readonly string[]): Promise<string[]> {
  const home = await realpath(homedir())
  const places = await Promise.all(given.map(async (folder) => {
    if (!isInside(folder, home)) return [folder]
    const entries = await readdir(home, { withFileTypes: true })
    return entries.filter((entry) => entry.isDirectory() && !entry.name.startsWith('.') && entry.name !== 'Library').map(({ name }) => join(home, name))
  }))
  return places.flat()
}

/** The programs and what they need, which every command may read. */
export const programPlaces = (path: string): string[] => [
  ...SYSTEM,
  ...TOOLS.map((name) => join(homedir(), name)),
  // A program often lies beside its libraries, but the folder around it may also be somebody's home.
  ...path.split(delimiter).filter((folder) => isAbsolute(folder) && !isInside(folder, homedir())),
]

/** The root folder's own links, program folders and others; "/home" is a link too on some systems. */
export async function rootEntries(): Promise<{ links: [name: string, target: string][]; folders: string[]; others: string[] }> {
  const entries = await readdir('/', { withFileTypes: true })
  const links = entries.filter((entry) => entry.isSymbolicLink())
  const folders = entries.filter((entry) => entry.isDirectory()).map(({ name }) => name)
  return {
    links: await Promise.all(links.map(async ({ name }): Promise<[string, string]> => [`/${name}`, await readlink(`/${name}`)])),
    folders: folders.filter((name) => SYSTEM_ROOTS.has(name)).map((name) => `/${name}`),
    others: folders.filter((name) => !SYSTEM_ROOTS.has(name) && !OWN_ROOTS.has(name)).map((name) => `/${name}`),
  }
}

/** The places that are there, as the system itself names them. */
export async function existing(paths: readonly string[]): Promise<string[]> {
  const found = await Promise.all(paths.map((path) => unlessMissing(realpath(path)).catch(() => undefined)))
  return found.filter((path) => path !== undefined)
}
