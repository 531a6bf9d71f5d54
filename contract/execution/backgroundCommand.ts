import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'

export const LocalPortSchema = z.int().min(1).max(65_535)

/** An exited command has an exit code, a stopped one a stop reason. */
export const BackgroundCommandStatusSchema = z.enum(['running', 'exited', 'stopped', 'failed'])
export type BackgroundCommandStatus = z.infer<typeof BackgroundCommandStatusSchema>

/** Who stopped a command: the person, the Bot, or the system for one of its reasons. */
export const BackgroundStopReasonSchema = z.enum([
  'user',
  'bot',
  'chat_deleted',
  'bot_archived',
  'left_group',
  'app_quit',
  'exposed',
  'restart',
  'restart_unverified',
  'time_limit',
  'orphaned',
])
export type BackgroundStopReason = z.infer<typeof BackgroundStopReasonSchema>

/** A command that outlives the tool call that started it. */
export const BackgroundCommandSchema = z.strictObject({
  id: IdSchema,
  botId: IdSchema,
  conversationId: IdSchema.nullable(),
  groupId: IdSchema.nullable(),
  runId: IdSchema,
  toolCallId: z.string().min(1).check(maxLength(200)),
  /** Shortened and without secrets, to be shown. */
  command: z.string().check(maxLength(500)),
  status: BackgroundCommandStatusSchema,
  /** It began in the foreground. */
  promoted: z.boolean().optional(),
  /** What the Bot does once the command ends. */
  continuation: z.enum(['waiting', 'automatic', 'manual', 'resumed', 'none']).optional(),
  continuationRunId: IdSchema.optional(),
  continuationFailed: z.boolean().optional(),
  continuationPending: z.boolean().optional(),
  outputLines: z.int().min(0).max(1_000_000_000).optional(),
  stopReason: BackgroundStopReasonSchema.nullable(),
  exitCode: z.int().nullable(),
  /** The loopback ports that it listens on right now. */
  ports: z.array(LocalPortSchema).max(16),
  /** False where a sandbox hides the ports. */
  portsVisible: z.boolean(),
  startedAt: datetime,
  endedAt: datetime.nullable(),
})
export type BackgroundCommand = z.infer<typeof BackgroundCommandSchema>

/** Where a command was started, for lists across Bots. */
export const BackgroundPlaceSchema = z.strictObject({
  kind: z.enum(['topic', 'group', 'thread']),
  title: z.string().check(maxLength(200)),
  groupName: z.string().check(maxLength(200)).nullable(),
})

export const BackgroundCommandRecordSchema = BackgroundCommandSchema.extend({
  place: BackgroundPlaceSchema.nullable(),
})
export type BackgroundCommandRecord = z.infer<typeof BackgroundCommandRecordSchema>
