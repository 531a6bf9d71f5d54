import { stat } from 'node:fs/promises'
import { extname } from 'node:path'

import { realTarget } from '#platform/base/realTarget.ts'

import type { Brain } from '../brain.ts'

/**
 * Opens a file with the system's program for it. A Bot may have written it, or a link to another one: what would run
 * instead of being shown is left to the person, in its folder.
 */
export async function openOrReveal({ host }: Brain, path: string, allowedRoots: string[], signal: AbortSignal): Promise<void> {
  const file = await realTarget(path)
  if (await runsWhenOpened(file)) await host.revealPath({ path: file, allowedRoots }, signal)
  else await host.openPath({ path: file, allowedRoots }, signal)
}

/** Some systems start whatever has no ending and may be executed. */
async function runsWhenOpened(file: string): Promise<boolean> {
  if (PROGRAMS.test(file)) return true
  if (extname(file) !== '') return false
  const found = await stat(file).catch(() => undefined)
  return found !== undefined && (found.mode & 0o111) !== 0
}

const PROGRAMS =
  /\.(?:app|appimage|appref-ms|bat|bash|cmd|com|command|cpl|desktop|exe|fish|gadget|hta|inf|jar|jse?|ksh|lnk|mjs|msc|msi|msp|pif|pkg|pl|ps1|py|pyw|rb|reg|run|scf|scpt|scr|sh|terminal|tool|url|vbe?|vbs|webloc|workflow|wsf|wsh|zsh)$/i
