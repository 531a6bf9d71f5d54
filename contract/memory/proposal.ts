import * as z from 'zod'

import { DigestSchema } from '../common/digest.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { MemoryCategorySchema, MemoryNoteSchema, MemoryTextSchema, scopeFields } from './memory.ts'

/** A change of memories that a Bot proposes. It outlives the topic that it came from. */
export const MemoryProposalSchema = z.strictObject({
  ...scopeFields,
  id: IdSchema,
  botId: IdSchema,
  text: MemoryTextSchema,
  category: MemoryCategorySchema.nullable(),
  messageId: IdSchema.nullable(),
  action: z.enum(['add', 'update', 'remove', 'move']).default('add'),
  /** What an update, a removal or a move concerns. */
  memoryId: IdSchema.nullable().default(null),
  /** What accepting the proposal made or changed. */
  resolvedMemoryId: IdSchema.nullable().default(null),
  status: z.enum(['pending', 'accepted', 'rejected']),
  createdAt: datetime,
  sourceConversationId: IdSchema.nullable().optional(),
  sourceGroupId: IdSchema.nullable().optional(),
  sourceTitle: z.string().check(maxLength(1000)).nullable().optional(),
  /** Where a move goes, and the memory there that it would be merged into. */
  moveTargetBotId: IdSchema.nullable().optional(),
  moveTargetBotName: z.string().check(maxLength(200)).nullable().optional(),
  moveTargetMemoryId: IdSchema.nullable().optional(),
  moveTargetText: MemoryTextSchema.nullable().optional(),
  moveTargetWhy: MemoryNoteSchema.nullable().optional(),
  moveTargetHow: MemoryNoteSchema.nullable().optional(),
  expiresAt: datetime.nullable().optional(),
  /** For a project's memory: the file that accepting changes, the change, and the content that it expects there. */
  projectPath: z.string().check(maxLength(4096)).nullable().optional(),
  projectDiff: z.string().check(maxLength(16_000)).nullable().optional(),
  projectExpectedHash: DigestSchema.nullable().optional(),
})
export type MemoryProposal = z.infer<typeof MemoryProposalSchema>
