import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { DiscoverySourceIdSchema } from './source.ts'

const text = (limit: number) => z.string().check(maxLength(limit)).refine((value) => !value.includes('\0'))

export const DiscoveredItemKindSchema = z.enum(['skill', 'mcp', 'plugin'])

/** Names one item of the latest scan. */
export const DiscoveredItemKeySchema = z
  .string()
  .regex(new RegExp(`^(?:${DiscoverySourceIdSchema.options.join('|')}):(?:${DiscoveredItemKindSchema.options.join('|')}):[0-9a-f]{24}$`))

export const DiscoverySecretNameSchema = z.string().regex(/^[A-Za-z_][\w.-]{0,127}$/)

export const DiscoveredItemSchema = z.strictObject({
  key: DiscoveredItemKeySchema,
  kind: DiscoveredItemKindSchema,
  name: text(200).min(1),
  description: text(1024),
  /** The keys that it uses, by name. A "stored" one stands in its configuration, a "needed" one in the environment. */
  secrets: z.array(z.strictObject({ name: DiscoverySecretNameSchema, kind: z.enum(['stored', 'needed']), existing: z.boolean() })).max(64),
  /** "same_name" gets a 2 behind its name; "imported" was brought over before. */
  conflict: z.enum(['none', 'same_name', 'imported']),
  /** What a plugin holds. */
  contains: z.strictObject({ mcp: z.boolean(), skills: z.boolean() }).optional(),
  needsSetup: z.boolean().optional(),
  workingDirectory: text(4096).min(1).optional(),
  /** Where its command downloads from. */
  registrySites: z.array(text(253).min(1)).max(64).optional(),
})
export type DiscoveredItem = z.infer<typeof DiscoveredItemSchema>

export const DiscoverySourceSchema = z.strictObject({
  id: DiscoverySourceIdSchema,
  name: text(64).min(1),
  installed: z.boolean(),
  items: z.array(DiscoveredItemSchema).max(500),
})

export const DiscoveryResultSchema = z.strictObject({
  /** Null until the person agreed and a scan ran. */
  scannedAt: datetime.nullable(),
  consent: z.boolean(),
  sources: z.array(DiscoverySourceSchema).max(5),
})
export type DiscoveryResult = z.infer<typeof DiscoveryResultSchema>

export const BringOverReasonSchema = z.enum([
  'unknown_item',
  'no_consent',
  'changed',
  'unsupported',
  'invalid',
  'unsafe',
  'too_large',
  'needs_setup',
  'secret_conflict',
  'name_exists',
  'busy',
  'failed',
])
export type BringOverReason = z.infer<typeof BringOverReasonSchema>

export const BringOverResultSchema = z.strictObject({
  key: DiscoveredItemKeySchema,
  outcome: z.enum(['imported', 'skipped', 'failed']),
  reason: BringOverReasonSchema.optional(),
  /** What it is called now. */
  name: text(200).optional(),
  installationId: IdSchema.optional(),
})
export type BringOverResult = z.infer<typeof BringOverResultSchema>
