import { basename, join } from 'node:path'

export interface Computer {
  readonly platform: NodeJS.Platform
  readonly home: string
  readonly env: NodeJS.ProcessEnv
}

/** Where Obsidian may keep its list of vaults: on Linux also inside of the packages that bring it. */
export function vaultLists({ platform, home, env }: Computer): string[] {
  const folders: Partial<Record<NodeJS.Platform, string[]>> = {
    darwin: [join(home, 'Library', 'Application Support', 'obsidian')],
    win32: [join(env['APPDATA'] || join(home, 'AppData', 'Roaming'), 'obsidian')],
    linux: [
      join(home, '.config', 'obsidian'),
      join(home, '.var', 'app', 'md.obsidian.Obsidian', 'config', 'obsidian'),
      join(home, 'snap', 'obsidian', 'current', '.config', 'obsidian'),
    ],
  }
  return (folders[platform] ?? []).map((folder) => join(folder, 'obsidian.json'))
}

/** Where the applications themselves lie; a Linux has no such place. */
export function applications({ platform, home, env }: Computer): Record<'obsidian' | 'notion', string[]> {
  if (platform === 'darwin') return { obsidian: ['/Applications/Obsidian.app'], notion: ['/Applications/Notion.app'] }
  if (platform !== 'win32') return { obsidian: [], notion: [] }
  const local = env['LOCALAPPDATA'] || join(home, 'AppData', 'Local')
  return { obsidian: [join(local, 'Obsidian'), join(local, 'Programs', 'obsidian')], notion: [join(local, 'Programs', 'Notion')] }
}

export const MAX_LIST_BYTES = 1024 * 1024

/** The entries of a vault list, or nothing when the text is none. */
export function vaultEntries(text: string): unknown[] | undefined {
  try {
    const list: unknown = JSON.parse(text)
    const vaults: unknown = typeof list === 'object' && list && 'vaults' in list ? list.vaults : undefined
    return typeof vaults === 'object' && vaults ? Object.values(vaults) : undefined
  } catch {
    return undefined
  }
}

export const pathOf = (entry: unknown): unknown => (typeof entry === 'object' && entry && 'path' in entry ? entry.path : undefined)

/** Cut where no character is split. */
export const vaultName = (path: string): string => (basename(path) || path).slice(0, 200).replace(/[\uD800-\uDBFF]$/, '')
