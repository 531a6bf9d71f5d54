import * as z from 'zod'

import { bilingual } from '../common/bilingual.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { ConnectorAccessSchema } from '../connectors/access.ts'
import { revision } from '../connectors/connector.ts'
import { DiscoverySourceIdSchema } from '../discovery/source.ts'

export const plain = z.string().trim().min(1).check(maxLength(4096)).refine((text) => !text.includes('\0'))
export const plainName = z.strictObject({ zh: plain, en: plain })

/** What one import brought in as a whole: a configuration, a package or a built-in app, with its connections and skills. */
export const PluginInstallationSchema = z.strictObject({
  id: IdSchema,
  revision,
  version: z.string().check(maxLength(200)),
  status: z.enum(['installed', 'removing', 'removed']),
})
export type PluginInstallation = z.infer<typeof PluginInstallationSchema>

const ids = z.array(IdSchema).max(500)

/** Who receives a copy of a package's skills. */
export const PluginSkillTargetsSchema = z.strictObject({ bots: ids, groups: ids })
export type PluginSkillTargets = z.infer<typeof PluginSkillTargetsSchema>

/** An installation as a list shows it. */
export const PluginSummarySchema = z.strictObject({
  installationId: IdSchema,
  /** The package's own id. */
  pluginId: plain,
  revision,
  enabled: z.boolean(),
  /** A configuration is "json", a package "directory". */
  sourceKind: z.enum(['builtin', 'json', 'directory']).optional(),
  /** A package that is an app: it stands among the apps. */
  application: z.boolean().default(false),
  /** It belongs to a knowledge source and stands in no list of connections. */
  managedByKnowledge: z.literal(true).optional(),
  /** None stands for all. */
  applicationPlatforms: z.array(z.enum(['darwin', 'win32', 'linux'])).default([]),
  /** The tool that it was brought over from. */
  originTool: DiscoverySourceIdSchema.optional(),
  skillTargets: PluginSkillTargetsSchema.optional(),
  name: plainName,
  description: bilingual(4096),
  toolCount: countSchema,
  connectorCount: countSchema,
  skillCount: countSchema,
  /** Skills of which somebody has an older copy. */
  skillUpdateCount: countSchema,
  access: ConnectorAccessSchema,
})
export type PluginSummary = z.infer<typeof PluginSummarySchema>
