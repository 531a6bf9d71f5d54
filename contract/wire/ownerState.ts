import * as z from 'zod'

import { countSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'
import { BackgroundPreferencesSchema, ExitBehaviorSchema } from './preferences.ts'

export const OwnerLifecycleSchema = z.enum(['starting', 'ready', 'stopping', 'stopped', 'failed'])
export type OwnerLifecycle = z.infer<typeof OwnerLifecycleSchema>

/** The registration that starts the owner when the person logs in. */
export const LoginManagementSchema = z.strictObject({
  kind: z.enum(['launchd', 'task-scheduler', 'xdg-autostart', 'systemd-user']),
  available: z.boolean(),
  /** Null while unknown. */
  registered: z.boolean().nullable(),
  enabled: z.boolean().nullable(),
  reason: z.enum(['available', 'unpackaged', 'data_dir', 'platform_unverified', 'query_failed', 'manager_unavailable']),
})
export type LoginManagement = z.infer<typeof LoginManagementSchema>

/** What the owner says about itself. */
export const IndependentBackgroundStateSchema = z.strictObject({
  /** "unsupported" where no owner can run apart from the window. */
  lifecycle: z.enum([...OwnerLifecycleSchema.options, 'unsupported']),
  /** "standby": nothing needs the brain, and the owner wakes it when work arrives. */
  brainPhase: z.enum(['waking', 'working', 'preparing', 'prepared', 'standby', 'unavailable']).optional(),
  startupFailure: z.string().optional(),
  startupPhase: z.string().optional(),
  startupProgressAt: datetime.optional(),
  /** Whether a tray icon may stay while only the owner runs. */
  backgroundTrayAvailable: z.boolean().optional(),
  instance: z.uuid().nullable(),
  version: z.string(),
  startedAt: datetime.nullable(),
  preferences: BackgroundPreferencesSchema,
  /** The preference where the system lets an owner go on alone, else "stop". */
  effectiveExitBehavior: ExitBehaviorSchema,
  /** Attached windows. */
  clients: countSchema,
  management: LoginManagementSchema,
})
export type IndependentBackgroundState = z.infer<typeof IndependentBackgroundStateSchema>
