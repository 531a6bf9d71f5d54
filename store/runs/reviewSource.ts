import * as z from 'zod'

import { DigestSchema } from '#contract/common/digest.ts'
import { IdSchema } from '#contract/common/id.ts'
import { maxLength } from '#contract/common/maxLength.ts'

import { ManagedIdentitySchema } from '../base/managedIdentity.ts'

/** Where a review was asked from, and with which rights. */
export const ReviewSourceSchema = z.strictObject({
  botId: IdSchema,
  conversationId: IdSchema,
  runId: IdSchema,
  messageId: IdSchema,
  groupId: IdSchema.optional(),
  threadId: IdSchema.optional(),
  taskId: IdSchema.optional(),
  cycleId: IdSchema.optional(),
  groupAuthorization: z.string().check(maxLength(200_000)).optional(),
  /** For a managed worktree: the folders as they were, so that others that take their paths aren't taken for them. */
  worktreeReview: z
    .strictObject({
      rootId: IdSchema,
      source: ManagedIdentitySchema,
      root: ManagedIdentitySchema,
      git: ManagedIdentitySchema,
      common: ManagedIdentitySchema,
      gitPointer: DigestSchema.nullable(),
    })
    .optional(),
})
export type ReviewSource = z.infer<typeof ReviewSourceSchema>
