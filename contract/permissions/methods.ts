import * as z from 'zod'

import { noParams } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { PermissionsSchema, PermissionsSetSchema } from './settings.ts'
import { SshHostListSchema } from './sshHostList.ts'

/** What Linux needs to isolate commands. */
export const ProtectionPackageSchema = z.enum(['bubblewrap', 'socat'])
export type ProtectionPackage = z.infer<typeof ProtectionPackageSchema>

const pathSource = z.enum(['process', 'terminal', 'windows'])

export const PermissionMethods = {
  /** An installation waits for the system's own question and its package manager. */
  'permissions.commandProtection': {
    params: z.discriminatedUnion('action', [
      z.strictObject({ action: z.literal('check') }),
      z.strictObject({ action: z.literal('install'), dependency: ProtectionPackageSchema }),
    ]),
    result: z.strictObject({
      available: z.boolean(),
      reason: z.string().check(maxLength(100)).optional(),
      /** Still missing. */
      dependency: ProtectionPackageSchema.optional(),
      manualCommand: z.string().check(maxLength(160)).optional(),
      canInstall: z.boolean().optional(),
      outcome: z.enum(['installed', 'denied', 'failed', 'busy']).optional(),
    }),
    timeoutMs: 1_230_000,
  },
  /** The global settings without a Bot or group. */
  'permissions.get': {
    params: z
      .strictObject({ botId: IdSchema.optional(), groupId: IdSchema.optional() })
      .refine(({ botId, groupId }) => !botId || !groupId, 'Choose one permission scope')
      .optional(),
    result: PermissionsSchema,
  },
  'permissions.set': { params: PermissionsSetSchema, result: PermissionsSchema },
  /** Allows the site that a notice names, and may run the blocked step again. */
  'permissions.allowBlockedWebsite': {
    params: z.strictObject({
      noticeId: IdSchema,
      scope: z.enum(['bot', 'group', 'global']),
      retry: z.union([z.literal(true), z.literal('dismiss')]).optional(),
    }),
    result: PermissionsSchema.extend({ retryStarted: z.literal(true).optional() }),
    timeoutMs: 60_000,
  },
  'permissions.sshHosts.list': { params: noParams, result: SshHostListSchema },
  /** The folders in which this process, a terminal or Windows looks for programs. */
  'permissions.paths.discover': {
    params: z.strictObject({ source: pathSource }),
    result: z.strictObject({ paths: z.array(z.string()).max(200), source: pathSource, shell: z.string().optional() }),
  },
} as const satisfies MethodTable

export const PermissionEvents = {
  'permissions.changed': PermissionsSchema,
} as const satisfies EventTable
