/*
 * Describes the diagnostics snapshot: connections, system permissions, recent runs and tool calls,
 * reduced to ids, codes, counts and times. The small schemas build up to one strict snapshot,
 * which a single call without params returns. The serving peer checks it as a whole, so one
 * malformed code in one row fails the entire answer.
 */
import * as z from 'zod'

import { noParams } from '../common/entries.ts'
import { countSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'
import { ConnectorSchema, ConnectorStatusSchema } from '../connectors/connector.ts'
import type { MethodTable } from '../rpc/tables.ts'

const id = z.uuid()

/** Codes only, so that no text of a person or a service gets into what is passed on. */
const code = z.string().regex(/^[a-z][a-z0-9_]{0,79}$/)

const permission = z.strictObject({
  state: z.enum(['unknown', 'not_needed', 'granted', 'denied', 'observed']),
  /** As the system has it. */
  nativeStatus: z.int().min(0).max(4).nullable(),
  observedAt: datetime.nullable(),
})

/**
 * Takes more statuses than a stored run has: "cancelled", "interrupted", "timeout" and "failed"
 * come on top. Unlike an error code, a stop reason may hold capitals: "endTurn" passes, "end turn"
 * does not.
 */
export const DiagnosticRunSchema = z.strictObject({
  runId: id,
  status: z.enum(['queued', 'running', 'waiting', 'stopping', 'done', 'error', 'aborted', 'cancelled', 'interrupted', 'timeout', 'failed']),
  stopReason: z.string().regex(/^[A-Za-z][A-Za-z0-9_]{0,79}$/).nullable(),
  errorCode: code.nullable(),
  toolCallCount: countSchema,
  zeroToolCalls: z.boolean(),
  unfinishedTodoCount: countSchema.nullable(),
  createdAt: datetime,
  finishedAt: datetime.nullable(),
})
export type DiagnosticRun = z.infer<typeof DiagnosticRunSchema>

/**
 * Names may hold dots, colons and hyphens after a first letter, up to 256 characters. A null runId
 * stands for a call tied to no run.
 */
export const DiagnosticToolSchema = z.strictObject({
  runId: id.nullable(),
  tool: z.string().regex(/^[A-Za-z][A-Za-z0-9._:-]{0,255}$/),
  status: z.enum(['pending', 'running', 'done', 'error', 'blocked', 'aborted']),
  errorCode: code.nullable(),
  durationMs: countSchema.nullable(),
  resultCount: countSchema.nullable(),
  connectorId: id.nullable(),
  createdAt: datetime,
})
export type DiagnosticTool = z.infer<typeof DiagnosticToolSchema>

/**
 * The kind is read from the connector's own schema, so a kind added there is accepted here too.
 */
const ConnectionSchema = z.strictObject({
  id,
  type: ConnectorSchema.shape.kind,
  status: ConnectorStatusSchema,
  errorCode: code.nullable(),
  errorAt: datetime.nullable(),
})
export type DiagnosticConnection = z.infer<typeof ConnectionSchema>
/**
 * Whoever fills the snapshot must stop at this number and tell of the rest through
 * connectionsTruncated; a 501st entry is refused.
 */
export const MAX_DIAGNOSTIC_CONNECTIONS = 500

/** What the log's export says about the state of the brain. */
export const DiagnosticsSnapshotSchema = z.strictObject({
  schemaVersion: z.literal(1),
  capturedAt: datetime,
  connections: z.array(ConnectionSchema).max(MAX_DIAGNOSTIC_CONNECTIONS),
  connectionsTruncated: z.boolean(),
  permissions: z.strictObject({ accessibility: permission, screenRecording: permission, contacts: permission, calendar: permission }),
  runs: z.array(DiagnosticRunSchema).max(50),
  tools: z.array(DiagnosticToolSchema).max(200),
})
export type DiagnosticsSnapshot = z.infer<typeof DiagnosticsSnapshotSchema>

export const DiagnosticsMethods = {
  'diagnostics.snapshot': { params: noParams, result: DiagnosticsSnapshotSchema },
} as const satisfies MethodTable
