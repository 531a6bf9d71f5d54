import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { RunnerLocationSchema } from '../execution/location.ts'

/** What people call this computer or a paired device. */
export const DeviceNameSchema = z
  .string()
  .trim()
  .min(1)
  .check(maxLength(80))
  .regex(/^[^\p{Cc}\p{Cf}]*$/u)

/** Shown on both devices while they pair, for the person to compare. */
export const SecurityCodeSchema = z.string().regex(/^\d{6}$/)

/** Why the last attempt at a direct path failed; the device is then reached over the relay. */
export const DirectFailureSchema = z.enum([
  'peer_vpn_active',
  'local_tun_proxy',
  'different_subnet',
  'local_mdns_only',
  'ice_timeout',
  'rtc_unavailable',
  'signaling_failed',
  'negotiation_timeout',
  'no_candidates',
  'ice_failed',
  'channel_failed',
  'noise_failed',
  'switch_failed',
  'probe_failed',
  'path_mtu',
])
export type DirectFailure = z.infer<typeof DirectFailureSchema>

export const RunnerConnectionStateSchema = z.enum(['connecting', 'online', 'reconnecting', 'drain_failed'])
export const RunnerConnectionPathSchema = z.enum(['lan', 'address', 'punched', 'relay'])

/** The bare state where no path is known. */
export const RunnerConnectionSchema = z.union([
  RunnerConnectionStateSchema,
  z.strictObject({ state: RunnerConnectionStateSchema, path: RunnerConnectionPathSchema }),
])
export type RunnerConnection = z.infer<typeof RunnerConnectionSchema>

/** What a phone says of itself: its system, and what it was allowed to share. */
export const PhoneDataStateSchema = z.strictObject({
  platform: z.enum(['ios', 'android']),
  media: z.boolean(),
  smsCode: z.boolean(),
})
export type PhoneDataState = z.infer<typeof PhoneDataStateSchema>

/** A paired phone, or a paired computer that runs commands for the Bots. */
export const DeviceViewSchema = z.strictObject({
  id: IdSchema,
  name: DeviceNameSchema,
  kind: z.enum(['phone', 'runner']).default('phone'),
  /** How Bots name a runner. */
  target: RunnerLocationSchema.optional(),
  createdAt: datetime,
  lastSeenAt: datetime.nullable(),
  revokedAt: datetime.nullable(),
  online: z.boolean(),
  securityCode: SecurityCodeSchema.optional(),
  runnerConnection: RunnerConnectionSchema.optional(),
  directFailure: DirectFailureSchema.optional(),
  /** The path chosen last; it means something only while the device is online. */
  path: z.enum(['direct', 'relay', 'lan', 'punched']).default('relay'),
  /** Revoking was asked for and has not come to its end. */
  revocationPending: z.boolean().optional(),
  phoneData: PhoneDataStateSchema.optional(),
  /** Whether a runner can isolate the commands that it runs, by its own report. */
  isolation: z.strictObject({ available: z.boolean(), reason: z.string().min(1).check(maxLength(100)).optional() }).optional(),
})
export type DeviceView = z.infer<typeof DeviceViewSchema>
