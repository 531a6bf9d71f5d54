import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { ConnectorAllowedSiteSchema, ConnectorBlockedSiteSchema, ConnectorNetworkSiteSchema } from '../permissions/site.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { SecretNameSchema } from '../secrets/secret.ts'
import { ConnectorAccessSchema } from './access.ts'
import { ConfirmationModeSchema, ConnectorSchema, ConnectorStartupWaitSchema, ConnectorStatusSchema, ConnectorToolSchema, revision } from './connector.ts'
import { ConnectorDiagnosticsSchema } from './diagnostics.ts'
import { ConnectorOperationSchema, operationStarted } from './operation.ts'

/** Outlives the system's own dialog, in which the person may have to agree first. */
export const CONFIRMED_MS = 330_000

/** How every change of one connection begins. */
export const connectorChange = z.strictObject({ id: IdSchema, expectedRevision: revision })

/** Where a page of a list ended. */
export const plainCursor = z.string().trim().min(1).check(maxLength(4096)).refine((text) => !text.includes('\0'))

export const ConnectorPageSchema = z.strictObject({ cursor: plainCursor.optional(), limit: z.int().min(1).max(100).optional() })

/** What is absent stays as it is. */
export const ConnectorUpdateSchema = connectorChange.extend({
  /** Holds for all connections of the installation. */
  access: ConnectorAccessSchema.optional(),
  tools: z.array(ConnectorToolSchema.pick({ tool: true, enabled: true, readOnly: true })).max(1000).optional(),
  confirmationMode: ConfirmationModeSchema.optional(),
  networkDomains: z.array(ConnectorAllowedSiteSchema).max(64).optional(),
  /** Null goes back to the automatic wait. */
  startupTimeoutSec: ConnectorStartupWaitSchema.nullable().optional(),
})
export type ConnectorUpdate = z.infer<typeof ConnectorUpdateSchema>

export const ConnectorDetailSchema = z.strictObject({
  connector: ConnectorSchema,
  access: ConnectorAccessSchema,
  auth: z.enum(['none', 'bearer', 'oauth', 'system']).optional(),
  canReplaceCredential: z.boolean().optional(),
  canAuthorizeInBrowser: z.boolean().optional(),
  canAddRemoteKey: z.boolean().optional(),
  hasSavedOAuth: z.boolean().optional(),
  /** The sites that the person allowed, and those that its configuration names. */
  networkDomains: z.array(ConnectorNetworkSiteSchema).max(64).optional(),
  declaredNetworkDomains: z.array(z.string().check(maxLength(260))).max(129).optional(),
  /** The site of a remote server, as long as the person has to approve it. */
  blockedRemoteSite: ConnectorBlockedSiteSchema.shape.host.optional(),
  /** What the sandbox kept it from. A site may also be refused until the program ends. */
  blockedNetworkSites: z.array(ConnectorBlockedSiteSchema.extend({ sessionDenied: z.boolean() })).max(64).optional(),
  networkMode: z.enum(['sandbox', 'unisolated', 'remote', 'none']).optional(),
  canEditNetworkDomains: z.boolean().optional(),
  canUpdateFromSource: z.boolean().optional(),
  /** The person's saved secrets that it uses. */
  sharedSecretNames: z.array(SecretNameSchema).max(64).optional(),
  /** It runs with the program's own Node.js. */
  bundledNode: z.boolean().optional(),
  startup: z
    .strictObject({
      seconds: ConnectorStartupWaitSchema,
      /** The person's own wait. */
      override: ConnectorStartupWaitSchema.optional(),
      /** Its command may have to download the server first. */
      packageRunner: z.boolean(),
    })
    .optional(),
})
export type ConnectorDetail = z.infer<typeof ConnectorDetailSchema>

export const ConnectorMethods = {
  /** Those of one installation, of built-in apps or of everything else, by name. */
  'connectors.list': {
    params: ConnectorPageSchema.extend({ installationId: IdSchema.optional(), builtin: z.boolean().optional() }),
    result: z.strictObject({ items: z.array(ConnectorSchema).max(100), nextCursor: plainCursor.nullable() }),
  },
  'connectors.get': { params: z.strictObject({ id: IdSchema }), result: ConnectorDetailSchema },
  'connectors.tools': {
    params: ConnectorPageSchema.extend({ id: IdSchema, limit: z.int().min(1).max(50).optional() }),
    result: z.strictObject({ items: z.array(ConnectorToolSchema).max(50), nextCursor: plainCursor.nullable() }),
  },
  'connectors.update': { params: ConnectorUpdateSchema, result: ConnectorSchema },
  'connectors.setEnabled': { params: connectorChange.extend({ enabled: z.boolean() }), result: operationStarted, timeoutMs: CONFIRMED_MS },
  /** Stops it, also in the middle of its start. */
  'connectors.disconnect': { params: connectorChange, result: operationStarted },
  /** Also the test of a connection: stops its server and starts it with what is stored now. */
  'connectors.restart': { params: connectorChange, result: operationStarted, timeoutMs: CONFIRMED_MS },
  'connectors.operation': { params: z.strictObject({ operationId: IdSchema }), result: ConnectorOperationSchema },
  'connectors.diagnostics': { params: z.strictObject({ id: IdSchema }), result: ConnectorDiagnosticsSchema },
  'connectors.setOutsideSandbox': {
    params: connectorChange.extend({ enabled: z.boolean() }),
    /** The restart that applies it, if the server was running. */
    result: z.strictObject({ connector: ConnectorSchema, operationId: IdSchema.nullable() }),
    timeoutMs: CONFIRMED_MS,
  },
  /** "reset" forgets that the person refused a site until the program ends. */
  'connectors.network.resolve': {
    params: z.strictObject({ id: IdSchema, host: ConnectorBlockedSiteSchema.shape.host, action: z.enum(['allow', 'reset']) }),
    result: ok,
  },
} as const satisfies MethodTable

const version = z.strictObject({ connectorId: IdSchema, revision, catalogVersion: countSchema })

export const ConnectorEvents = {
  'connectors.changed': version.extend({ status: ConnectorStatusSchema }),
  'connectors.toolsChanged': version,
  'connectors.operationChanged': ConnectorOperationSchema,
} as const satisfies EventTable
