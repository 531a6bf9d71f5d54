import { execFile } from 'node:child_process'

import { findProgram } from '../base/findProgram.ts'

let isKnown = false

/**
 * Whether Git can be started. A Mac without the developer tools has a program of this name that only asks the person to install
 * them, which nothing but their own wish may do.
 */
export async function isGitThere(): Promise<boolean> {
  isKnown ||= process.platform !== 'darwin' || (await findProgram('git')) !== '/usr/bin/git' || (await hasDeveloperTools())
  return isKnown
}

const hasDeveloperTools = (): Promise<boolean> =>
  new Promise((resolve) => execFile('/usr/bin/xcode-select', ['--print-path'], (error) => resolve(!error)))
