import { findProgram } from '../platform/base/findProgram.ts'
import { aptInstall } from './aptInstall.ts'

/** What Bots' commands need on Linux, by the package that brings it. */
const programs = { bubblewrap: 'bwrap', socat: 'socat', ripgrep: 'rg', git: 'git' }

/** Installs what is missing where it may. The program also runs without them and tells the person what its Bots then can't do. */
export async function ensureCommandPrograms(): Promise<void> {
  if (process.platform !== 'linux') return
  const found = await Promise.all(Object.entries(programs).map(async ([name, program]) => ((await findProgram(program)) ? [] : [name])))
  const missing = found.flat()
  if (missing.length > 0) await aptInstall(missing)
}
