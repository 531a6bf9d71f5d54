import * as z from 'zod'

import { bilingual } from '../common/bilingual.ts'
import { maxLength } from '../common/maxLength.ts'
import { download } from '../common/url.ts'
import { ClaudePluginConfigFieldSchema } from './configField.ts'

/** The largest file of a package that is read whole, and the largest record of one, in bytes. */
export const PLUGIN_CONFIG_MAX_BYTES = 1024 * 1024

const text = z.string().check(maxLength(4096))

/** One part of a package, and whether it is imported. */
export const ClaudePluginComponentSchema = z.strictObject({
  kind: z.enum(['skill', 'command', 'mcp', 'setting', 'hook', 'monitor', 'bin', 'agent', 'lsp', 'output-style', 'theme', 'workflow', 'veskbot']),
  name: text,
  path: text.optional(),
  status: z.enum(['import', 'unsupported']),
  reason: z.enum(['secret', 'policy-bypass', 'executable', 'not-supported']).optional(),
})
export type PluginComponent = z.infer<typeof ClaudePluginComponentSchema>

/** The card of a package that is an app. */
export const ApplicationCardSchema = z.strictObject({
  name: bilingual(200),
  description: bilingual(4096),
  modes: z.array(z.strictObject({ help: bilingual(4096), documentationUrl: download })).max(10),
})

export const PluginSkillSchema = z.strictObject({
  id: z.string().regex(/^[a-z][a-z0-9-]{0,63}$/),
  kind: z.enum(['skill', 'command']),
  /** In the package, with "/". */
  path: text,
  name: z.string().check(maxLength(80)),
  description: z.string().check(maxLength(1024)),
})
export type PluginSkill = z.infer<typeof PluginSkillSchema>

/** What a package of another agent tool holds, as far as it can be imported. */
export const ClaudePluginBundleSchema = z.strictObject({
  veskbotClaudePlugin: z.literal(1),
  name: text,
  version: text,
  versionDeclared: z.boolean(),
  description: text,
  application: z.boolean(),
  applicationId: text.optional(),
  applicationCard: ApplicationCardSchema.optional(),
  mcpServers: z.record(z.string(), z.unknown()),
  skills: z.array(PluginSkillSchema).max(300),
  config: z.array(ClaudePluginConfigFieldSchema).max(100),
  components: z.array(ClaudePluginComponentSchema).max(300),
})
export type PluginBundle = z.infer<typeof ClaudePluginBundleSchema>

/** Parts of packages that are never imported, by where they lie and what the manifest calls them. */
export const unsupportedClaudePluginComponents = [
  { path: 'hooks', kind: 'hook', reason: 'policy-bypass', field: 'hooks' },
  { path: 'monitors', kind: 'monitor', reason: 'policy-bypass', field: 'monitors' },
  { path: 'bin', kind: 'bin', reason: 'executable', field: 'bin' },
  { path: 'agents', kind: 'agent', reason: 'not-supported', field: 'agents' },
  { path: '.lsp.json', kind: 'lsp', reason: 'not-supported', field: 'lspServers' },
  { path: 'output-styles', kind: 'output-style', reason: 'not-supported', field: 'outputStyles' },
  { path: 'themes', kind: 'theme', reason: 'not-supported', field: 'themes' },
  { path: 'workflows', kind: 'workflow', reason: 'not-supported', field: 'workflows' },
  { path: 'veskbot.json', kind: 'veskbot', reason: 'not-supported', field: 'veskbot.json' },
] as const satisfies readonly (Pick<PluginComponent, 'kind' | 'reason'> & { path: string; field: string })[]
