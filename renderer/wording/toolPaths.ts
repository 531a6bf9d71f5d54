/** Folders that a person knows by shorter names. */
export interface KnownFolders {
  home?: string | undefined
  current?: string | undefined
}

export const isWindowsPath = (path: string): boolean => /^(?:[a-z]:[\\/]|\\\\)/i.test(path)

const FILE_TOOLS: ReadonlySet<string> = new Set([
  'list_dir', 'read_file', 'reveal_in_folder', 'write_file', 'edit_file', 'office_inspect', 'office_read', 'office_create',
  'office_edit', 'office_preview', 'office_render', 'office_convert',
])
const WRITING_TOOLS: ReadonlySet<string> = new Set(['project_notes', 'write_file', 'edit_file'])

/** What a step worked on, as far as its summary names it. */
export function toolTarget(tool: string, summary: string): string | undefined {
  if (summary.startsWith(`${tool}: `)) return summary.slice(tool.length + 2)
  if (!WRITING_TOOLS.has(tool)) return undefined
  const written = /^(?:写入了 (.+)（\d+ 字节）|Wrote (.+) \(\d+ bytes\))$/.exec(summary)
  return written?.[1] ?? written?.[2]
}

/** An absolute path with forward slashes and without detours. */
export function normalized(path: string): string {
  const isWindows = isWindowsPath(path)
  const slashed = isWindows ? path.replaceAll('\\', '/') : path
  const isShare = isWindows && slashed.startsWith('//')
  const prefix = isShare ? '//' : isWindows ? slashed.slice(0, 3) : '/'
  // On a share, the server and the folder that it offers are the root.
  const rootParts = isShare ? 2 : 0
  const kept: string[] = []
  for (const part of slashed.slice(prefix.length).split('/')) {
    if (part === '' || part === '.') continue
    if (part !== '..') kept.push(part)
    else if (kept.length > rootParts) kept.pop()
  }
  return prefix + kept.join('/')
}

/** The way from a folder to what lies in it; empty for the folder itself, nothing for what lies elsewhere. */
export function relativeTo(path: string, root: string): string | undefined {
  const ignoresCase = isWindowsPath(path) || isWindowsPath(root)
  const compared = (text: string): string => (ignoresCase ? text.toLowerCase() : text)
  const whole = normalized(path)
  const folder = normalized(root)
  if (compared(whole) === compared(folder)) return ''
  const prefix = folder.endsWith('/') ? folder : `${folder}/`
  return compared(whole).startsWith(compared(prefix)) ? whole.slice(prefix.length) : undefined
}

const MAX_LENGTH = 80

/** A step's target as short as it can be without losing what tells it from others. */
export function displayToolTarget(tool: string, target: string, { home, current }: KnownFolders = {}): string {
  if (!FILE_TOOLS.has(tool) || !(target.startsWith('/') || isWindowsPath(target))) return target
  const isNative = [target, home, current].some((path) => path !== undefined && isWindowsPath(path))
  const shown = (path: string): string => (isNative ? path.replaceAll('/', '\\') : path)
  const inHome = home ? relativeTo(target, home) : undefined
  if (inHome !== undefined) return shown(inHome ? `~/${inHome}` : '~')
  const inCurrent = current ? relativeTo(target, current) : undefined
  if (inCurrent !== undefined) return shown(inCurrent || '.')
  const characters = Array.from(target)
  if (characters.length <= MAX_LENGTH) return target
  return `${characters.slice(0, 40).join('')}…${characters.slice(-30).join('')}`
}
