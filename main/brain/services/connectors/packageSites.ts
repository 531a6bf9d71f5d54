import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

import { findProgram } from '#platform/base/findProgram.ts'

import { programName, type StdioServer } from './launching.ts'

const ASKING_MS = 20_000

let asked: Promise<string[]> | undefined

/** The site that a server's command fetches its package from, as the person's own package manager has it. */
export async function packageSites({ command, args }: StdioServer, path: string): Promise<string[]> {
  const name = programName(command)
  const isFetching = name === 'npx' || name === 'bunx' || (name === 'npm' && args[0] === 'exec') || (name === 'pnpm' && args[0] === 'dlx')
  if (!isFetching) return []
  asked ??= registrySite(path)
  const sites = await asked
  // People install it, or mend its settings, while this program runs.
  if (sites.length === 0) asked = undefined
  return sites
}

async function registrySite(path: string): Promise<string[]> {
  const npm = await findProgram('npm', path)
  if (!npm) return []
  try {
    const { stdout } = await promisify(execFile)(npm, ['config', 'get', 'registry'], { timeout: ASKING_MS, env: { PATH: path, HOME: process.env['HOME'] } })
    const host = URL.parse(stdout.trim())?.hostname
    return host ? [host] : []
  } catch {
    return []
  }
}
