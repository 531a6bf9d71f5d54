import * as z from 'zod'

import { DigestSchema } from '../common/digest.ts'
import { ok } from '../common/entries.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { connectorServerId, ConnectorSchema, revision } from '../connectors/connector.ts'
import { CONFIRMED_MS, ConnectorPageSchema, plainCursor } from '../connectors/methods.ts'
import { operationStarted } from '../connectors/operation.ts'
import { ConnectorNetworkSiteSchema } from '../permissions/site.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { SecretNameSchema } from '../secrets/secret.ts'
import { ApplicationCardSchema, ClaudePluginComponentSchema } from './bundle.ts'
import { ClaudePluginConfigFieldSchema, importConfig } from './configField.ts'
import { plainName, PluginInstallationSchema, PluginSkillTargetsSchema, PluginSummarySchema } from './installation.ts'
import { CONNECTOR_IMPORT_MAX_BYTES, ConnectorEnvNameSchema, ConnectorManifestSchema } from './manifest.ts'

/** Packages may hold thousands of files. */
export const PREVIEW_MS = 1_800_000

const moveCommandKeyTo = ConnectorEnvNameSchema.optional()

/** What is to be imported. A page names no path: it has a selection made. */
export const ImportSourceSchema = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('json'),
    text: z
      .string()
      .min(1)
      .refine((text) => new TextEncoder().encode(text).length <= CONNECTOR_IMPORT_MAX_BYTES, 'Import too large'),
    /** The variable that gets a key which stands on the command line. */
    moveCommandKeyTo,
  }),
  z.strictObject({ kind: z.literal('selection'), selectionId: IdSchema, moveCommandKeyTo }),
  /** The same once more, with the person's settings. */
  z.strictObject({ kind: z.literal('configured'), previewId: IdSchema, config: importConfig }),
])
export type ImportSource = z.infer<typeof ImportSourceSchema>

/** A value that a server asks for. */
export const ImportFieldSchema = z.strictObject({ name: SecretNameSchema, label: z.string().min(1).check(maxLength(64)), serverId: connectorServerId })
export type ImportField = z.infer<typeof ImportFieldSchema>

const fields = z.array(ImportFieldSchema).max(64).optional()

export const ImportPreviewSchema = z.strictObject({
  previewId: IdSchema,
  /** Of everything that would be imported. */
  digest: DigestSchema,
  manifest: ConnectorManifestSchema,
  declaredVersion: z.string().check(maxLength(4096)).optional(),
  /** The configuration says more than is imported. */
  ignoredMcpMetadata: z.literal(true).optional(),
  /** Keys that the person has to type. */
  requiredKeys: fields,
  /** Saved secrets that it would use, if the person agrees. */
  savedKeys: z.array(z.strictObject({ serverId: connectorServerId, names: z.array(SecretNameSchema).min(1).max(64) })).max(100).optional(),
  /** Values that are kept as secrets unless the person says that they are none. */
  plainFields: fields,
  commandWarnings: z.array(z.enum(['dangerous', 'unverified'])).max(2).optional(),
  plugin: z
    .strictObject({
      components: z.array(ClaudePluginComponentSchema).max(300),
      config: z.array(ClaudePluginConfigFieldSchema).max(100),
      skillCount: countSchema,
      application: ApplicationCardSchema.optional(),
    })
    .optional(),
  expiresAt: datetime,
  /** It was found in another tool on this computer. */
  fromBringOver: z.boolean().optional(),
})
export type ImportPreview = z.infer<typeof ImportPreviewSchema>

const installationChange = z.strictObject({ installationId: IdSchema, expectedRevision: revision })
const olderPage = z.strictObject({ before: IdSchema.optional(), limit: z.int().min(1).max(100).default(50) })

export const PluginMethods = {
  'plugins.list': {
    params: ConnectorPageSchema.extend({ connectionsOnly: z.boolean().optional() }),
    result: z.strictObject({ items: z.array(PluginInstallationSchema).max(100), nextCursor: plainCursor.nullable() }),
  },
  /** Newest first. */
  'plugins.available': {
    params: olderPage,
    result: z.strictObject({ items: z.array(PluginSummarySchema).max(100), nextBefore: IdSchema.nullable() }),
  },
  'plugins.setEnabled': { params: installationChange.extend({ enabled: z.boolean() }), result: PluginInstallationSchema },
  'plugins.previewImport': { params: z.strictObject({ source: ImportSourceSchema }), result: ImportPreviewSchema, timeoutMs: PREVIEW_MS },
  'plugins.cancelPreview': {
    params: z.union([z.strictObject({ previewId: IdSchema }), z.strictObject({ selectionId: IdSchema })]),
    result: ok,
  },
  'plugins.import': {
    params: z.strictObject({
      previewId: IdSchema,
      expectedDigest: DigestSchema,
      /** Start its connections. */
      enable: z.boolean(),
      skillTargets: PluginSkillTargetsSchema.default({ bots: [], groups: [] }),
      config: importConfig.default({}),
      /** Values that the person says are no secrets. */
      plainFields: z.array(SecretNameSchema).max(64).optional(),
      /** The person agrees to the saved secrets of the preview. */
      useSavedKeys: z.literal(true).optional(),
      /** The sites that each server may reach. */
      networkDomains: z
        .record(z.string().regex(/^[a-z][a-z0-9.-]{0,63}$/), z.array(ConnectorNetworkSiteSchema).max(64))
        .refine((servers) => Object.keys(servers).length <= 100)
        .default({}),
    }),
    result: z.strictObject({
      installation: PluginInstallationSchema,
      connectors: z.array(ConnectorSchema).max(100),
      /** Skills that nobody received, and receivers that still lack some: both can be made good with "plugins.assignSkills". */
      unassignedSkillCount: countSchema.optional(),
      pendingSkillTargetCount: countSchema.optional(),
    }),
    timeoutMs: PREVIEW_MS,
  },
  'plugins.uninstall': { params: installationChange, result: operationStarted },
} as const satisfies MethodTable

export const PluginSettingsMethods = {
  /** No secret is among them. */
  'plugins.settings': {
    params: z.strictObject({ installationId: IdSchema }),
    result: z.strictObject({
      installationId: IdSchema,
      revision,
      /** False when only an update from its source can change them. */
      editable: z.boolean(),
      fields: z.array(ClaudePluginConfigFieldSchema).max(100),
      values: importConfig,
    }),
  },
  /** Also restarts what runs with them. */
  'plugins.updateSettings': {
    params: installationChange.extend({ config: importConfig }),
    result: z.strictObject({
      installation: PluginInstallationSchema,
      changed: z.array(z.string().check(maxLength(64))).max(100),
      operationIds: z.array(IdSchema).max(100),
    }),
    timeoutMs: CONFIRMED_MS,
  },
} as const satisfies MethodTable

const skillAssignments = z.strictObject({
  installationId: IdSchema,
  revision,
  /** Skills that nobody has. */
  unassignedCount: countSchema,
  /** Receivers that still lack some. */
  pendingTargetCount: countSchema,
  /** Skills of which a receiver has an older copy. */
  updateCount: countSchema,
})

export const PluginSkillMethods = {
  'plugins.pendingSkillAssignments': {
    params: olderPage,
    result: z.strictObject({ items: z.array(skillAssignments.extend({ name: plainName })).max(100), totalCount: countSchema, nextBefore: IdSchema.nullable() }),
  },
  'plugins.skillAssignments': { params: z.strictObject({ installationId: IdSchema }), result: skillAssignments },
  'plugins.assignSkills': { params: installationChange.extend({ targets: PluginSkillTargetsSchema }), result: skillAssignments, timeoutMs: PREVIEW_MS },
} as const satisfies MethodTable

export const PluginEvents = {
  'plugins.changed': z.strictObject({ installationId: IdSchema, revision, reason: z.enum(['imported', 'enabled', 'disabled', 'removed', 'access']) }),
} as const satisfies EventTable
