import { homedir } from 'node:os'
import { isAbsolute, join } from 'node:path'

/** The folder of what a Linux desktop starts at login. A relative setting is to be ignored. */
export function autostartFolder(env: NodeJS.ProcessEnv): string {
  const configured = env['XDG_CONFIG_HOME'] ?? ''
  return join(isAbsolute(configured) ? configured : join(homedir(), '.config'), 'autostart')
}

const DISABLED = /^(?:hidden[ \t]*=[ \t]*true|x-gnome-autostart-enabled[ \t]*=[ \t]*false)[ \t]*$/i

export const isAutostartEnabled = (content: string): boolean => !content.split('\n').some((line) => DISABLED.test(line))

export const autostartFile = (executable: string, args: readonly string[] = []): string =>
  desktopEntry(executable, args, ['X-GNOME-Autostart-enabled=true'])

/** How a Linux desktop starts the application; `field` is what it puts there by itself. */
export function desktopEntry(executable: string, args: readonly string[], lines: readonly string[], field = ''): string {
  return [
    '[Desktop Entry]',
    'Type=Application',
    'Name=Vesk Bot',
    `Exec=${[executable, ...args].map(quoted).join(' ')}${field}`,
    'Terminal=false',
    ...lines,
    '',
  ].join('\n')
}

/** Escaped twice: as an argument of the command, and then as a text of the file. */
function quoted(argument: string): string {
  if (/[\r\n\0]/.test(argument)) throw new Error('Invalid autostart argument')
  const escaped = argument.replaceAll('%', '%%').replaceAll(/[\\"`$]/g, String.raw`\$&`)
  return `"${escaped}"`.replaceAll('\\', '\\\\')
}
