import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'

/** How a secret is asked for, and what commands find it under in their environment. */
export const SecretNameSchema = z.string().regex(/^[A-Z][A-Z0-9_]{0,63}$/)

/** The Bots whose commands may be given a secret. */
export const SecretAssignmentSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('all') }),
  z.strictObject({
    kind: z.literal('bots'),
    bots: z.array(IdSchema).min(1).max(64).refine((bots) => new Set(bots).size === bots.length),
  }),
])
export type SecretAssignment = z.infer<typeof SecretAssignmentSchema>

export const secretDescription = z.string().check(maxLength(4096))

/** What can be shown of a secret. Its value never leaves the brain. */
export const UserSecretMetaSchema = z.strictObject({
  name: SecretNameSchema,
  description: secretDescription,
  assignment: SecretAssignmentSchema,
  hasValue: z.boolean(),
  revision: z.int().positive(),
  createdAt: datetime,
  updatedAt: datetime,
  lastUsedAt: datetime.nullable(),
})
export type UserSecretMeta = z.infer<typeof UserSecretMetaSchema>

export const isAssigned = ({ assignment }: Pick<UserSecretMeta, 'assignment'>, botId: string): boolean =>
  assignment.kind === 'all' || assignment.bots.includes(botId)
