/*
 * Shapes one snapshot of connections, permissions, runs and tool calls, and the call without
 * parameters that returns it. Free text is kept out by form: failures are short codes, and stop
 * reasons and tool names follow patterns without spaces. Tool calls point to runs by `runId`,
 * which may be null. The lists are capped at 500 connections, 50 runs and 200 tool calls, and the
 * connections also have a flag for a list cut short.
 */
import * as z from 'zod'

import { noParams } from '../common/entries.ts'
import { countSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'
import type { MethodTable } from '../rpc/tables.ts'

/** Any UUID, also of an older kind than ours. */
const id = z.guid()

/** Names a failure without quoting it. */
export const DiagnosticCodeSchema = z.string().regex(/^[a-z][a-z0-9_]{0,79}$/)
/**
 * Shared by connections, runs and tool calls, so a change to the code pattern reaches all three.
 * `not_found` passes; `Not found` fails on its capital and its space. Null stands where there is
 * no code.
 */
const failure = DiagnosticCodeSchema.nullable()

/**
 * A `nativeStatus` of 5 would fail the whole snapshot, as parsing does not drop a single bad part.
 */
export const DiagnosticPermissionSchema = z.strictObject({
  state: z.enum(['unknown', 'not_needed', 'granted', 'denied', 'observed']),
  /** The system's own number for it. */
  nativeStatus: z.int().min(0).max(4).nullable(),
  observedAt: datetime.nullable(),
})

/**
 * `stopReason` ignores case, unlike `errorCode`: `endTurn` passes as a reason but not as a code.
 */
export const DiagnosticRunSchema = z.strictObject({
  runId: id,
  status: z.enum(['queued', 'running', 'waiting', 'stopping', 'done', 'error', 'aborted', 'cancelled', 'interrupted', 'timeout', 'failed']),
  stopReason: z.string().regex(/^[a-z]\w{0,79}$/i).nullable(),
  errorCode: failure,
  toolCallCount: countSchema,
  zeroToolCalls: z.boolean(),
  unfinishedTodoCount: countSchema.nullable(),
  createdAt: datetime,
  finishedAt: datetime.nullable(),
})

/**
 * Tool names may also hold dots, colons and hyphens, as in `files:read-all`, up to 256 characters.
 */
export const DiagnosticToolSchema = z.strictObject({
  runId: id.nullable(),
  tool: z.string().regex(/^[a-z][\w.:-]{0,255}$/i),
  status: z.enum(['pending', 'running', 'done', 'error', 'blocked', 'aborted']),
  errorCode: failure,
  durationMs: countSchema.nullable(),
  resultCount: countSchema.nullable(),
  connectorId: id.nullable(),
  createdAt: datetime,
})

/** What a problem report tells of the brain: numbers, ids and codes, and nothing that a person or a Bot has written. */
export const DiagnosticsSnapshotSchema = z.strictObject({
  schemaVersion: z.literal(1),
  capturedAt: datetime,
  connections: z
    .array(
      z.strictObject({
        id,
        type: z.enum(['mcp_remote', 'mcp_stdio', 'builtin', 'rest']),
        status: z.enum(['disabled', 'starting', 'ready', 'idle', 'needs_setup', 'needs_auth', 'error', 'stopping']),
        errorCode: failure,
        errorAt: datetime.nullable(),
      }),
    )
    .max(500),
  connectionsTruncated: z.boolean(),
  permissions: z.strictObject({
    accessibility: DiagnosticPermissionSchema,
    screenRecording: DiagnosticPermissionSchema,
    contacts: DiagnosticPermissionSchema,
    calendar: DiagnosticPermissionSchema,
  }),
  runs: z.array(DiagnosticRunSchema).max(50),
  tools: z.array(DiagnosticToolSchema).max(200),
})
export type DiagnosticsSnapshot = z.infer<typeof DiagnosticsSnapshotSchema>

export const DiagnosticsMethods = {
  'diagnostics.snapshot': { params: noParams, result: DiagnosticsSnapshotSchema },
} as const satisfies MethodTable
