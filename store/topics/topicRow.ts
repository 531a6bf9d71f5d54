/*
 * Names the columns a conversation is read from and turns such a row into a checked
 * `Conversation`. Import source and model override are taken out of the row and added back through
 * their projections, so that a missing one leaves no key instead of a null.
 */
import { type Conversation, ConversationSchema } from '#contract/topics/conversation.ts'
import { type ModelOverride, ModelOverrideSchema, ThinkingLevelSchema } from '#contract/providers/modelReference.ts'

import type { SqlValue } from '../base/database.ts'
import { columns, defined, readJson, type Row } from '../base/rows.ts'

export const topicColumns = columns(
  'id',
  'kind',
  'botId',
  'veskSessionFile',
  'groupId',
  'threadOf',
  'routineId',
  'workplaceFolderId',
  'workplaceRevision',
  'title',
  'archivedAt',
  'createdAt',
  'updatedAt',
  'importSource',
  'modelOverride',
)

/**
 * The remaining columns reach the schema unchanged, so their names in the row must be those the
 * schema expects.
 */
export function parseConversation({ importSource, modelOverride, ...row }: Row): Conversation {
  return ConversationSchema.parse({ ...row, ...importProjection(importSource), ...modelOverrideProjection(modelOverride) })
}

/**
 * Null or undefined gives an empty object, which adds nothing when spread.
 */
export const importProjection = (stored: SqlValue | undefined): { importSource?: string } =>
  typeof stored === 'string' ? { importSource: stored } : {}

/** A level of thinking that this version doesn't know is left out, and an override without a model is none. */
const storedOverride = ModelOverrideSchema.extend({ thinkingLevel: ThinkingLevelSchema.optional().catch(undefined) })

export const modelOverrideProjection = (stored: SqlValue | undefined): { modelOverride?: ModelOverride } =>
  defined({ modelOverride: readJson(storedOverride, stored) })
