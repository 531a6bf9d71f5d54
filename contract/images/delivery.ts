import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { AbsolutePathSchema } from '../common/path.ts'
import { MAX_GENERATED_IMAGES } from './generation.ts'

/** Where a generated image was saved in the workspace, or why it was not. */
export const ImageWorkspaceDeliverySchema = z
  .strictObject({
    attachmentId: IdSchema,
    status: z.enum(['saved', 'failed', 'denied', 'cancelled', 'needs_verification']),
    fileName: z.string().regex(/^[A-Za-z0-9._-]{1,200}$/),
    targetPath: AbsolutePathSchema.optional(),
    savedPath: AbsolutePathSchema.optional(),
    errorCode: z
      .enum([
        'permission_denied',
        'cancelled',
        'workspace_changed',
        'file_conflict',
        'file_failed',
        'attachment_invalid',
        'receipt_failed',
        'internal',
      ])
      .optional(),
  })
  .refine(
    ({ status, savedPath }) => (status === 'saved') === (savedPath !== undefined),
    'Only a verified save has a saved path',
  )
export type ImageWorkspaceDelivery = z.infer<typeof ImageWorkspaceDeliverySchema>

/** How a reply's generated images were handed over, kept in its usage as `imageDelivery`. */
export const ImageDeliverySchema = z.strictObject({
  attachments: z.literal('delivered'),
  workspace: z.array(ImageWorkspaceDeliverySchema).min(1).max(MAX_GENERATED_IMAGES),
})
export type ImageDelivery = z.infer<typeof ImageDeliverySchema>
