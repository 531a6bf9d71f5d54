import * as z from 'zod'

import { DigestSchema } from '#contract/common/digest.ts'
import { IdSchema, nameSchema } from '#contract/common/id.ts'
import { maxLength } from '#contract/common/maxLength.ts'
import { DraftContentSchema } from '#contract/drafts/draft.ts'

/** Where a send comes from. Only the brain says so, never a request from a page. */
const originSchema = z.strictObject({
  executionTaskId: IdSchema.optional(),
  taskId: IdSchema.optional(),
  threadId: IdSchema.optional(),
  cycleId: IdSchema.optional(),
  routineRunId: IdSchema.optional(),
  routineSource: z.enum(['routine', 'trial']).optional(),
  groupAuthorizationDigest: DigestSchema.optional(),
  operationHash: DigestSchema.optional(),
  callDigest: DigestSchema,
  idempotencyKey: z
    .string()
    .regex(/^[0-9a-f]{32,64}$/)
    .optional(),
})

/** What is sent once the person agrees. */
export const DraftPayloadSchema = z.strictObject({
  /** The tool call's arguments. */
  args: z.record(z.string(), z.json()),
  /** Takes the place of the argument that `contentField` names. */
  content: DraftContentSchema,
  contentField: z.string().nullable(),
  snapshotDigest: DigestSchema,
  definitionDigest: DigestSchema,
  targetDigest: DigestSchema,
  /** The capability that was chosen, to be checked again right before the send. */
  capabilityId: nameSchema.optional(),
  capabilityImpl: nameSchema.optional(),
  groupId: IdSchema.optional(),
  /** For the person's review only: neither an argument nor an authority. */
  calendarPresentation: z
    .strictObject({ timeZone: z.string().min(1).check(maxLength(200)), name: z.string().check(maxLength(512)).optional() })
    .optional(),
  origin: originSchema.optional(),
})
export type DraftPayload = z.infer<typeof DraftPayloadSchema>
