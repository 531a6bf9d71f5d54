import * as z from 'zod'

import { recordedFact } from '../chat/usage.ts'

const schema = z.object({ count: z.int().positive(), folder: z.string() })
export type AttachmentOverflow = z.infer<typeof schema>

/** Files that a reply made and that didn't fit as attachments, with the folder that holds them. */
export const attachmentOverflow = (message: Parameters<typeof recordedFact>[0]): AttachmentOverflow | undefined =>
  schema.safeParse(recordedFact(message, 'attachmentOverflow')).data
