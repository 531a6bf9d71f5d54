/*
 * Supplies the columns and the joined tables for reading tool calls, and turns the rows into
 * records checked by a schema. The column lists and the parsers belong together: `parseToolRecord`
 * reads what `toolRecordColumns` selects, and `parseToolCall` takes off the two additional fields
 * of `toolCallColumns` before it hands on the rest.
 */
import { type CodeAnalysis, CodeAnalysisSchema, type ToolCallRecord, ToolCallRecordSchema } from '#contract/tools/toolCall.ts'

import type { SqlValue } from '../base/database.ts'
import { columnsOf, defined, parseJson, readJson, type Row } from '../base/rows.ts'

/**
 * Measured in characters of the stored text; anything longer is dropped before it is parsed.
 */
const maxCodeAnalysisLength = 256

export interface StoredToolCall extends ToolCallRecord {
  messageId: string
  logPath: string | null
}

/**
 * `yoloRisk` isn't a field of the finished record: the parser folds it into `yolo`.
 */
const recordFields = [
  'id',
  'toolCallId',
  'tool',
  'summary',
  'status',
  'exitCode',
  'durationMs',
  'createdAt',
  'finishedAt',
  'denialReason',
  'codeAnalysis',
  'settingsAction',
  'inputTranslation',
  'yoloRisk',
]

/** To be read from `toolCallTables`, which adds the card that gated the call. */
export const toolRecordColumns = `${columnsOf('tool_calls', ...recordFields)},
  approvals.status AS approvalStatus, remembered, risk, request ->> '$.explanation' AS explanation,
  request ->> '$.superseded' AS superseded`

export const toolCallColumns = `${toolRecordColumns}, ${columnsOf('tool_calls', 'messageId', 'logPath')}`

/**
 * The left join keeps calls without a card. Their approval columns are null, and the record then
 * has no `approval`.
 */
export const toolCallTables = 'tool_calls LEFT JOIN approvals ON approvals.id = tool_calls.approval_id'

export function parseToolCall({ messageId, logPath, ...row }: Row): StoredToolCall {
  return { ...parseToolRecord(row), messageId: String(messageId), logPath: logPath == null ? null : String(logPath) }
}

/** The record as the pages see it. */
export function parseToolRecord({ yoloRisk, approvalStatus, remembered, risk, explanation, superseded, ...record }: Row): ToolCallRecord {
  return ToolCallRecordSchema.parse(
    defined({
      ...record,
      inputTranslation: record.inputTranslation || undefined,
      codeAnalysis: readCodeAnalysis(record.codeAnalysis),
      settingsAction: parseJson(record.settingsAction),
      denialReason: record.denialReason || undefined,
      yolo: yoloRisk ? { risk: yoloRisk } : undefined,
      approval: approvalStatus
        ? defined({
            status: approvalStatus,
            remembered: remembered === 1,
            risk,
            explanation: parseJson(explanation),
            superseded: superseded === 1 || undefined,
          })
        : undefined,
    }),
  )
}

/** Anything that isn't the mark reads as no mark. */
export function readCodeAnalysis(stored: SqlValue | undefined): CodeAnalysis | undefined {
  const isShort = typeof stored === 'string' && stored.length <= maxCodeAnalysisLength
  return isShort ? readJson(CodeAnalysisSchema, stored) : undefined
}
