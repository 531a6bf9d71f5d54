/*
 * Defines the contract for translating one stored message, with strict schemas that refuse unknown
 * keys on the way in and out.
 */
import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'

/**
 * Shared by params and result, so a language added here is accepted in both.
 */
const language = z.enum(['zh', 'en'])

export const TranslationSchema = z.strictObject({ language, text: z.string() })
export type Translation = z.infer<typeof TranslationSchema>

export const TranslationMethods = {
  /** By the model that the conversation runs on. Nothing is stored. */
  'messages.translate': {
    params: z.strictObject({ conversationId: IdSchema, messageId: IdSchema, language }),
    result: TranslationSchema,
    timeoutMs: 95_000,
  },
} as const satisfies MethodTable
