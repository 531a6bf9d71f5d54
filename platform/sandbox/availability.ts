import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

import { findProgram } from '../base/findProgram.ts'
import { errorCode } from '../base/systemError.ts'
import { seccompHelper } from './seccompHelper.ts'

export type ProtectionPackage = 'bubblewrap' | 'socat'

export type SandboxAvailability =
  | { readonly available: true }
  | {
      readonly available: false
      readonly reason:
        | 'linux_bubblewrap_missing' | 'linux_socat_missing' | 'linux_userns_restricted' | 'seccomp_helper_unavailable'
        | 'windows_unisolated' | 'unsupported_platform'
      /** What the person can install to change it. */
      readonly missing: readonly ProtectionPackage[]
    }

/** Where the programs are that confine a command on Linux. */
export interface LinuxPrograms {
  readonly bubblewrap: string
  readonly socat: string
  readonly seccomp: string
}

let found: Promise<LinuxPrograms> | undefined

/** Whether commands can be confined here. What was missing is looked for again each time, as people install it. */
export async function availability(): Promise<SandboxAvailability> {
  if (process.platform === 'darwin') return { available: true }
  if (process.platform === 'win32') return { available: false, reason: 'windows_unisolated', missing: [] }
  if (process.platform !== 'linux') return { available: false, reason: 'unsupported_platform', missing: [] }
  const programs = await linuxPrograms()
  return 'reason' in programs ? { available: false, ...programs } : { available: true }
}

type Lack = Omit<Extract<SandboxAvailability, { available: false }>, 'available'>

export async function linuxPrograms(): Promise<LinuxPrograms | Lack> {
  if (found) return found
  const [bubblewrap, socat] = await Promise.all([findProgram('bwrap'), findProgram('socat')])
  const seccomp = seccompHelper()
  if (!bubblewrap) return { reason: 'linux_bubblewrap_missing', missing: socat ? ['bubblewrap'] : ['bubblewrap', 'socat'] }
  if (!socat) return { reason: 'linux_socat_missing', missing: ['socat'] }
  if (!seccomp) return { reason: 'seccomp_helper_unavailable', missing: [] }
  if (!(await canIsolate(bubblewrap))) return { reason: 'linux_userns_restricted', missing: [] }
  const programs = { bubblewrap, socat, seccomp }
  found = Promise.resolve(programs)
  return programs
}

/** Some systems install the program and forbid it to make the namespaces that it is for. */
async function canIsolate(bubblewrap: string): Promise<boolean> {
  try {
    const tries = ['--unshare-user', '--unshare-pid', '--unshare-net', '--ro-bind', '/', '/', '--proc', '/proc', '--dev', '/dev', 'true']
    await promisify(execFile)(bubblewrap, tries, { timeout: 10_000 })
    return true
  } catch (error) {
    // A machine that is too busy or out of memory for the moment says nothing about its rules.
    if (errorCode(error) === 'EAGAIN' || errorCode(error) === 'ENOMEM') throw error
    return false
  }
}
