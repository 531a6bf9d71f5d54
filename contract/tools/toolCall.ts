import * as z from 'zod'

import { ApprovalStatusSchema, policyExplanation, reasonCode, RiskSchema } from '../approvals/policy.ts'
import { countSchema, IdSchema, nameSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'
import { BuiltinVideoCatalogModelSchema, BuiltinVideoProviderIdSchema } from '../providers/videoModel.ts'

export const ToolStatusSchema = z.enum(['pending', 'running', 'done', 'error', 'blocked', 'aborted'])
export type ToolStatus = z.infer<typeof ToolStatusSchema>

/** The call's command or code was also read by a parser, and what was drawn from it is approximate. */
export const CodeAnalysisSchema = z.strictObject({ engine: z.literal('tree-sitter'), approximate: z.literal(true) })
export type CodeAnalysis = z.infer<typeof CodeAnalysisSchema>

/** A button that a tool step offers to put right what it lacked. */
export const ToolSettingsActionSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('open_settings'), page: z.enum(['models', 'connections', 'passwords']) }),
  z.strictObject({
    kind: z.literal('enable_video_model'),
    providerId: BuiltinVideoProviderIdSchema,
    model: BuiltinVideoCatalogModelSchema,
  }),
  z.strictObject({ kind: z.enum(['repoint_knowledge', 'open_knowledge']), sourceId: IdSchema }),
])
export type ToolSettingsAction = z.infer<typeof ToolSettingsActionSchema>

/** What a stored call and a running one tell alike. */
export const toolCallDescription = {
  toolCallId: nameSchema,
  tool: nameSchema,
  summary: z.string(),
  inputTranslation: nameSchema.optional(),
  codeAnalysis: CodeAnalysisSchema.optional(),
  settingsAction: ToolSettingsActionSchema.optional(),
  denialReason: reasonCode.optional(),
  /** The conversation's automatic approval let the call through without a card. */
  yolo: z.strictObject({ risk: RiskSchema }).optional(),
}

export const ToolCallRecordSchema = z.strictObject({
  id: IdSchema,
  ...toolCallDescription,
  status: ToolStatusSchema,
  exitCode: z.int().nullable(),
  durationMs: countSchema.nullable(),
  createdAt: datetime,
  finishedAt: datetime.nullable(),
  /** The card that gated the call, as it ended. */
  approval: z
    .strictObject({
      status: ApprovalStatusSchema,
      remembered: z.boolean(),
      risk: RiskSchema,
      explanation: policyExplanation.optional(),
      superseded: z.literal(true).optional(),
    })
    .optional(),
})
export type ToolCallRecord = z.infer<typeof ToolCallRecordSchema>
