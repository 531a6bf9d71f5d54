import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { SafeSecretSchema } from '../providers/values.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { SecretAssignmentSchema, secretDescription, SecretNameSchema, UserSecretMetaSchema } from './secret.ts'

const revision = z.int().positive()
const hasNoNul = (text: string): boolean => !text.includes('\0')

/** Values that the person keeps under a name, for the commands of all Bots or of some. */
export const UserSecretMethods = {
  /** By name. */
  'secrets.list': {
    params: z.strictObject({ cursor: SecretNameSchema.optional(), limit: z.int().min(1).max(100).optional() }).optional(),
    result: z.strictObject({ items: z.array(UserSecretMetaSchema).max(100), nextCursor: SecretNameSchema.optional() }),
  },
  /** Creates a secret, or changes the revision that the caller has seen. What is absent stays as it is; an empty value removes it. */
  'secrets.set': {
    params: z.strictObject({
      name: SecretNameSchema,
      value: z.union([SafeSecretSchema, z.literal('')]).refine(hasNoNul, 'Unsafe secret value').optional(),
      description: secretDescription.refine(hasNoNul).optional(),
      assignment: SecretAssignmentSchema.optional(),
      expectedRevision: revision.optional(),
    }),
    result: z.strictObject({ secret: UserSecretMetaSchema }),
  },
  'secrets.delete': { params: z.strictObject({ name: SecretNameSchema, expectedRevision: revision }), result: ok },
} as const satisfies MethodTable

export const UserSecretEvents = {
  'secrets.changed': z.strictObject({
    action: z.enum(['set', 'removed']),
    name: SecretNameSchema,
    revision,
    meta: UserSecretMetaSchema.nullable(),
  }),
} as const satisfies EventTable
