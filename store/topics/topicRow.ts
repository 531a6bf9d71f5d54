import * as z from 'zod'

import { type Conversation, ConversationSchema } from '#contract/topics/conversation.ts'
import { type ModelOverride, ModelOverrideSchema } from '#contract/providers/modelReference.ts'

import type { SqlValue } from '../base/database.ts'
import { columns, defined, parseJson, type Row } from '../base/rows.ts'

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

export function parseConversation({ importSource, modelOverride, ...row }: Row): Conversation {
  return ConversationSchema.parse({ ...row, ...importProjection(importSource), ...modelOverrideProjection(modelOverride) })
}

export const importProjection = (stored: SqlValue | undefined): { importSource?: string } =>
  typeof stored === 'string' ? { importSource: stored } : {}

const storedOverride = z.preprocess((text: SqlValue | undefined) => parseJson(text), ModelOverrideSchema.optional())

export const modelOverrideProjection = (stored: SqlValue | undefined): { modelOverride?: ModelOverride } =>
  defined({ modelOverride: storedOverride.parse(stored) })
