import * as z from 'zod'

import { bilingual } from '../common/bilingual.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'

/** Raised by every change of a record. A change names the one that its author saw. */
export const revision = z.int().positive()

export const ConnectorStatusSchema = z.enum(['disabled', 'starting', 'ready', 'idle', 'needs_setup', 'needs_auth', 'error', 'stopping'])
export type ConnectorStatus = z.infer<typeof ConnectorStatusSchema>

/** Why a connection or an operation failed. Each has the text "connectors.failure.CODE". */
export const ConnectorFailureCodeSchema = z.enum([
  'auth_required',
  'secret_required',
  'timeout',
  'connection_failed',
  'start_failed',
  'command_not_found',
  'sandbox_unavailable',
  'outside_sandbox_reconfirm',
  'website_approval_required',
  'tools_invalid',
  'cleanup_incomplete',
])
export type ConnectorFailureCode = z.infer<typeof ConnectorFailureCodeSchema>

/** Which calls ask the person first, in the order in which they are offered. "read_only" keeps tools that write off. */
export const ConfirmationModeSchema = z.enum(['read_write', 'always_ask', 'read_only'])
export type ConfirmationMode = z.infer<typeof ConfirmationModeSchema>

/** Whether a write that the person let through may be remembered for later calls. */
export const connectionWriteRememberable = (mode: ConfirmationMode): boolean => mode === 'read_write'

/** The longest that a person can let a server take to start. */
export const CONNECTOR_STARTUP_MAX_SECONDS = 300
export const ConnectorStartupWaitSchema = z.int().min(1).max(CONNECTOR_STARTUP_MAX_SECONDS)

export const MAX_CONNECTOR_NAME = 512
export const connectorName = z.string().min(1).check(maxLength(MAX_CONNECTOR_NAME))

/** The id of a server inside its installation. */
export const connectorServerId = z.string().min(1).check(maxLength(200))

/** One connection: one server of an installation. */
export const ConnectorSchema = z.strictObject({
  id: IdSchema,
  revision,
  name: connectorName,
  kind: z.enum(['mcp_remote', 'mcp_stdio', 'builtin', 'rest']),
  status: ConnectorStatusSchema,
  /** Why its status is what it is. */
  statusDetailCode: ConnectorFailureCodeSchema.nullable(),
  enabled: z.boolean(),
  /** The person lets its command run as themselves. */
  outsideSandbox: z.boolean(),
  confirmationMode: ConfirmationModeSchema,
  /** As whom it acts. */
  identity: z.enum(['user', 'bot']),
  pluginInstallationId: IdSchema,
  serverId: connectorServerId,
  /** The built-in app that it serves. */
  appId: z.string().min(1).check(maxLength(100)).nullable().optional(),
})
export type Connector = z.infer<typeof ConnectorSchema>

/** One tool of a connection. Its words come from the server. */
export const ConnectorToolSchema = z.strictObject({
  tool: z.string().min(1).check(maxLength(4096)),
  /** May hold a Chinese and an English half, joined by " / ". */
  title: z.string().check(maxLength(200)).optional(),
  description: z.string().check(maxLength(4096)).optional(),
  displayDescription: bilingual(4096).optional(),
  /** Counts as only reading. */
  readOnly: z.boolean(),
  enabled: z.boolean(),
  /** It can't be made to count as only reading. */
  readOnlyLocked: z.boolean().optional(),
  suggestedReadOnly: z.boolean().optional(),
  /** Of the list of tools that it comes from. */
  catalogVersion: countSchema,
})
export type ConnectorTool = z.infer<typeof ConnectorToolSchema>
