import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { MemoryMaintenanceStatusSchema, MemoryOwnerStatusSchema } from './maintenance.ts'
import {
  MemoryCategorySchema,
  MemoryNoteSchema,
  MemoryOwnerSchema,
  MemoryRecallMetricsSchema,
  MemoryRevisionSchema,
  MemorySchema,
  MemoryTextSchema,
  scopeFields,
} from './memory.ts'
import { MemoryProposalSchema } from './proposal.ts'

export const MEMORY_PAGE = 50
export const MEMORY_HISTORY_PAGE = 20

const name = z.string().check(maxLength(1000))
const content = { text: MemoryTextSchema, category: MemoryCategorySchema.nullable() }
/** The memory as the caller last saw it, so that no newer change is lost. */
const seen = { id: IdSchema, expected: MemorySchema }

const MemoryChangeSchema = z.discriminatedUnion('action', [
  z.strictObject({ action: z.literal('import'), ...content }),
  z.strictObject({ action: z.literal('update'), ...seen, ...content }),
  z.strictObject({ action: z.literal('remove'), ...seen }),
  z.strictObject({ action: z.literal('archive'), ...seen, archived: z.boolean() }),
  z.strictObject({ action: z.literal('undo'), proposalId: IdSchema }),
  z.strictObject({ action: z.literal('clear'), expectedRevision: countSchema }),
])
export type MemoryChange = z.infer<typeof MemoryChangeSchema>

export const MemoryStateSchema = z.enum(['active', 'archived', 'all'])
export type MemoryState = z.infer<typeof MemoryStateSchema>

export const MemoryCatalogEntrySchema = MemoryOwnerSchema.extend({
  name,
  /** The owner is. */
  archived: z.boolean(),
})
export type MemoryCatalogEntry = z.infer<typeof MemoryCatalogEntrySchema>

const MemoryPageSchema = MemoryOwnerStatusSchema.extend({
  items: z.array(MemorySchema).max(MEMORY_PAGE),
  /** What is told beside each of the items. */
  presentation: z
    .array(
      z.strictObject({
        id: IdSchema,
        /** Who remembered it; null for what the person added. */
        botName: name.nullable(),
        edits: countSchema,
        recallMetrics: MemoryRecallMetricsSchema.optional(),
      }),
    )
    .max(MEMORY_PAGE)
    .optional(),
  proposals: z.array(MemoryProposalSchema).max(MEMORY_PAGE),
  /** Changes that can still be taken back. */
  undoable: z.array(MemoryProposalSchema).max(MEMORY_PAGE),
  undoNext: IdSchema.nullable(),
  /** Another one after every change of the owner's memories. */
  revision: countSchema,
})
export type MemoryPage = z.infer<typeof MemoryPageSchema>

const MemoryDetailsSchema = z.strictObject({
  sources: z
    .array(
      z.strictObject({
        key: z.string().check(maxLength(100)),
        botName: name,
        conversationTitle: name.nullable(),
        createdAt: datetime.nullable(),
      }),
    )
    .max(100),
  /** The newest first. */
  history: z.array(MemoryRevisionSchema).max(MEMORY_HISTORY_PAGE),
})
export type MemoryDetails = z.infer<typeof MemoryDetailsSchema>

const ofBot = z.strictObject({ ...scopeFields, botId: IdSchema })

export const MemoryMethods = {
  /** One page of each of an owner's lists; each has a cursor of its own. */
  'memory.browse': {
    params: MemoryOwnerSchema.extend({
      before: IdSchema.optional(),
      proposalsBefore: IdSchema.optional(),
      undoBefore: IdSchema.optional(),
      /** Refused when the memories have changed since, so that several pages show one state. */
      expectedRevision: countSchema.optional(),
      state: MemoryStateSchema,
    }),
    result: MemoryPageSchema,
  },
  'memory.summary': { params: MemoryOwnerSchema, result: MemoryOwnerStatusSchema },
  /** Where a memory came from, and what it said before the version `before`. */
  'memory.details': {
    params: MemoryOwnerSchema.extend({ id: IdSchema, before: z.int().positive().optional() }),
    result: MemoryDetailsSchema,
  },
  /** A change that the person has decided on. */
  'memory.manage': {
    params: MemoryOwnerSchema.extend({ confirmed: z.literal(true), change: MemoryChangeSchema }),
    result: z.strictObject({
      status: z.enum(['added', 'duplicate', 'updated', 'removed', 'cleared']),
      memory: MemorySchema.optional(),
      undoProposalId: IdSchema.optional(),
    }),
  },
  /** Everybody who has memories. */
  'memory.catalog': {
    params: z.strictObject({ after: z.string().check(maxLength(80)).optional() }),
    result: z.array(MemoryCatalogEntrySchema).max(MEMORY_PAGE),
  },
  /** The project that a folder belongs to, if anything is remembered of one. */
  'memory.project': {
    params: z.strictObject({ path: z.string().min(1).check(maxLength(4096)) }),
    result: z.strictObject({ projectId: IdSchema.nullable() }),
  },
  /** What a Bot remembers, with what all Bots remember of the person. */
  'memory.list': {
    params: ofBot.extend({
      before: IdSchema.optional(),
      limit: z.int().min(1).max(100).optional(),
      state: MemoryStateSchema.optional(),
    }),
    result: z.array(MemorySchema).max(100),
  },
  /** Of the person's own memories when no Bot is named. */
  'memory.status': {
    params: ofBot.partial(),
    result: MemoryOwnerStatusSchema.extend({ maintenance: MemoryMaintenanceStatusSchema.optional() }),
  },
  'memory.update': {
    params: ofBot
      .extend({
        id: IdSchema,
        text: MemoryTextSchema.optional(),
        category: MemoryCategorySchema.nullable().optional(),
        why: MemoryNoteSchema.nullable().optional(),
        how: MemoryNoteSchema.nullable().optional(),
      })
      .refine(
        ({ text, category, why, how }) => [text, category, why, how].some((value) => value !== undefined),
        'Provide text, category, why or how',
      ),
    result: MemorySchema,
  },
  'memory.remove': { params: ofBot.extend({ id: IdSchema }), result: ok },
  'memory.clear': { params: ofBot, result: ok },
  /** The person's answer to a proposal; the memory is what came of it. Refusing an accepted one takes it back. */
  'memory.resolve': {
    params: z.strictObject({ proposalId: IdSchema, accept: z.boolean() }),
    result: z.strictObject({ proposal: MemoryProposalSchema, memory: MemorySchema.nullable() }),
  },
} as const satisfies MethodTable
