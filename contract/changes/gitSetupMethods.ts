import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import type { MethodTable } from '../rpc/tables.ts'

const command = z.string().min(1).check(maxLength(200)).optional()

export const GitSetupStatusSchema = z.strictObject({
  state: z.enum(['available', 'missing', 'installing', 'failed', 'unsupported']),
  version: z.string().check(maxLength(100)).optional(),
  /** "xcode": Apple's developer tools; "package": the system's own packages; "manual": the person installs it. */
  installer: z.enum(['xcode', 'package', 'manual']).optional(),
  /** What the system runs. */
  command,
  /** What the person can run instead. */
  manualCommand: command,
  reason: z.enum(['denied', 'failed', 'no_elevation', 'timeout', 'cancelled']).optional(),
})
export type GitSetupStatus = z.infer<typeof GitSetupStatusSchema>

const none = z.strictObject({})

export const GitSetupMethods = {
  /** Looks anew each time. */
  'changes.gitStatus': { params: none, result: GitSetupStatusSchema },
  /** Begins, and answers before it is done. */
  'changes.gitInstall': { params: none, result: GitSetupStatusSchema },
} as const satisfies MethodTable
