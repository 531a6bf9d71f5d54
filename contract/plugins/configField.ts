import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { looksLikeCredential } from '../secrets/credential.ts'

const key = z.string().regex(/^[A-Za-z_]\w{0,63}$/)
const value = z.union([z.string().check(maxLength(16_384)), z.number(), z.boolean()])
const text = z.string().check(maxLength(4096))

/** The values of a package's settings, with the keys that the person typed. */
export const importConfig = z.record(key, value).refine((config) => Object.keys(config).length <= 100)
export type ImportConfig = z.infer<typeof importConfig>

const visibleWhen = z.strictObject({ key, equals: value })

/** One setting of a package. */
export const ClaudePluginConfigFieldSchema = z.strictObject({
  key,
  type: z.enum(['string', 'number', 'boolean', 'directory', 'file']),
  /** May hold a Chinese and an English half, joined by " / ". */
  title: text,
  description: text,
  /** Stored as a secret, and never given back. */
  sensitive: z.boolean(),
  required: z.boolean(),
  default: value.optional(),
  options: z.array(z.strictObject({ value, label: text })).max(200).optional(),
  visibleWhen: visibleWhen.optional(),
})
export type PluginConfigField = z.infer<typeof ClaudePluginConfigFieldSchema>

const declaration = z.looseObject({ type: z.unknown().optional(), default: value.optional().catch(undefined), visibleWhen: visibleWhen.optional().catch(undefined) })

/** A setting as the package declares it. Throws when it can't be one. */
export function normalizePluginConfigField(name: string, declared: unknown): PluginConfigField {
  const { type = 'string', default: offered, visibleWhen: condition, ...rest } = declaration.parse(declared)
  const field = {
    key: name,
    type,
    title: name,
    description: name,
    sensitive: rest['sensitive'] === true,
    required: rest['required'] === true,
    ...(offered !== undefined && { default: offered }),
    ...(condition && { visibleWhen: condition }),
  }
  return hardenPluginConfigField(ClaudePluginConfigFieldSchema.parse(field))
}

/** No package can bring the value of a secret, or let it be seen. */
export function hardenPluginConfigField(field: PluginConfigField): PluginConfigField {
  if (!field.sensitive && !looksLikeCredential(field.key, field.default)) return field
  const { default: _default, options, ...rest } = field
  const isPath = field.type === 'directory' || field.type === 'file'
  return { ...rest, ...(!isPath && { type: 'string', ...(options && { options }) }), sensitive: true, required: true }
}

/** What the package's own folders are called in its configuration. */
const folders = new Set(['CLAUDE_PLUGIN_ROOT', 'CLAUDE_PLUGIN_DATA', 'PLUGIN_ROOT', 'PLUGIN_DATA'])

/** The values that a package's servers ask for and that it doesn't declare. */
export function implicitPluginConfigKeys(servers: unknown, declared: ReadonlySet<string>): Set<string> {
  const used = JSON.stringify(servers).matchAll(/\$\{([A-Z][A-Z0-9_]{0,63})\}/g)
  return new Set(Array.from(used, ([, name = '']) => name).filter((name) => !folders.has(name) && !declared.has(name)))
}

export function pluginConfigFieldVisible({ visibleWhen: condition }: PluginConfigField, fields: readonly PluginConfigField[], values: ImportConfig): boolean {
  if (!condition) return true
  const current = Object.hasOwn(values, condition.key) ? values[condition.key] : fields.find((field) => field.key === condition.key)?.default
  return current === condition.equals
}

export const missingPluginConfigValue = (given: ImportConfig[string] | undefined): boolean =>
  given === undefined || (typeof given === 'string' && given.trim() === '') || (typeof given === 'number' && !Number.isFinite(given))

/** Whether a package has to be told something before it can be imported. */
export const requiresPluginSetup = (fields: readonly PluginConfigField[]): boolean =>
  fields.some((field) => field.required && pluginConfigFieldVisible(field, fields, {}) && missingPluginConfigValue(field.default))
