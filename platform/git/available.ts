import { execFile } from 'node:child_process'

import { findProgram } from '../base/findProgram.ts'

let isKnown = false

/** Whether Git can be started. Once found it counts as there; until then each call looks again. */
export async function isGitThere(): Promise<boolean> {
  isKnown ||= await look()
  return isKnown
}

/**
 * A Mac without the developer tools has a program of this name that only asks the person to install them, which nothing but
 * their own wish may do.
 */
async function look(): Promise<boolean> {
  const program = await findProgram(process.platform === 'win32' ? 'git.exe' : 'git')
  return program !== undefined && (process.platform !== 'darwin' || program !== '/usr/bin/git' || hasDeveloperTools())
}

const hasDeveloperTools = (): Promise<boolean> =>
  new Promise((resolve) => execFile('/usr/bin/xcode-select', ['--print-path'], (error) => resolve(!error)))
