import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'

export const MemoryScopeSchema = z.enum(['user', 'bot', 'group', 'project'])
export type MemoryScope = z.infer<typeof MemoryScopeSchema>

/** The person owns the memory of the scope "user" under that same word. */
const ownerId = z.union([IdSchema, z.literal('user')])

export const MemoryOwnerSchema = z.strictObject({ scope: MemoryScopeSchema, ownerId })
export type MemoryOwner = z.infer<typeof MemoryOwnerSchema>

/** For records and parameters that may name an owner. */
export const scopeFields = { scope: MemoryScopeSchema.optional(), ownerId: ownerId.optional() }

export const MemoryCategorySchema = z.enum(['about_you', 'work', 'how_to'])
export type MemoryCategory = z.infer<typeof MemoryCategorySchema>

export const MemoryKindSchema = z.enum(['preference', 'method', 'project', 'decision'])
export type MemoryKind = z.infer<typeof MemoryKindSchema>

const hasAtMost = (characters: number) => (text: string) => !text.includes('\0') && Array.from(text).length <= characters

/** Counted in characters as people see them, so that every script has the same room. */
export const MemoryTextSchema = z
  .string()
  .trim()
  .refine((text) => text.length >= 1 && text.length <= 16_000 && hasAtMost(8000)(text), 'Invalid memory text')

/** Why a memory holds, or how it is to be used. */
export const MemoryNoteSchema = z
  .string()
  .trim()
  .refine((text) => text.length <= 1200 && hasAtMost(300)(text), 'Invalid memory note')

export const MemorySchema = z.strictObject({
  ...scopeFields,
  id: IdSchema,
  botId: IdSchema,
  text: MemoryTextSchema,
  category: MemoryCategorySchema.nullable(),
  kind: MemoryKindSchema.nullable().optional(),
  why: MemoryNoteSchema.nullable().optional(),
  how: MemoryNoteSchema.nullable().optional(),
  /** Null once that message is gone, and for what the person added. */
  sourceMessageId: IdSchema.nullable(),
  sources: z.array(z.strictObject({ botId: IdSchema, messageId: IdSchema.nullable() })).optional(),
  createdAt: datetime,
  updatedAt: datetime,
  confirmedAt: datetime.nullable().optional(),
  expiresAt: datetime.nullable().optional(),
  archivedAt: datetime.nullable().optional(),
  lastUsedAt: datetime.nullable().optional(),
  useCount: countSchema.optional(),
})
export type Memory = z.infer<typeof MemorySchema>

/** How often a memory was put before a Bot and how often that one used it. */
export const MemoryRecallMetricsSchema = z.strictObject({
  injectedCount: countSchema,
  usedCount: countSchema,
  measuredSince: datetime,
  lastUsedAt: datetime.nullable(),
})
export type MemoryRecallMetrics = z.infer<typeof MemoryRecallMetricsSchema>

/** One step of a memory's history. */
export const MemoryRevisionSchema = z.strictObject({
  version: z.int().positive(),
  text: MemoryTextSchema,
  category: MemoryCategorySchema.nullable(),
  archivedAt: datetime.nullable(),
  changedAt: datetime,
  /** The state from which the history was kept. */
  baseline: z.boolean(),
})
export type MemoryRevision = z.infer<typeof MemoryRevisionSchema>
