/*
 * Zod schemas for a machine's power state, the request and lease that keep it awake, the life of a
 * background process, and the controls sent to routines. The object schemas are strict, so an
 * undeclared key fails the parse instead of being dropped. The exported types are inferred from
 * the schemas, so the two can't drift apart. Small enums such as the supply are reused in the
 * larger messages, and in the control union the `type` literal picks which member's fields are
 * checked.
 */
import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { CanonicalTimeSchema } from '../common/time.ts'

export const PowerSupplySchema = z.enum(['ac', 'battery', 'unknown'])
export type PowerSupply = z.infer<typeof PowerSupplySchema>

/** "unsupported": the system's block on sleeping could not be taken or released. */
export const KeepAwakeStatusSchema = z.enum(['requested', 'unsupported', 'off'])
export type KeepAwakeStatus = z.infer<typeof KeepAwakeStatusSchema>

/**
 * A lease lasts from one second to half an hour, both ends included: 1_800_000 passes and
 * 1_800_001 fails. No request can ask for an open-ended hold, whatever its mode.
 */
export const KeepAwakeRequestSchema = z.strictObject({
  mode: z.enum(['on_ac', 'always', 'never']),
  reason: z.enum(['upcoming', 'running', 'waiting', 'none']),
  leaseId: IdSchema,
  leaseMs: z.int().min(1_000).max(1_800_000),
})
export type KeepAwakeRequest = z.infer<typeof KeepAwakeRequestSchema>

const heldLease = z.strictObject({ status: z.literal('requested'), leaseId: IdSchema, expiresAt: CanonicalTimeSchema })
const refusedLease = z.strictObject({ status: z.enum(['unsupported', 'off']), leaseId: IdSchema, expiresAt: z.null() })
/**
 * The status decides what expiresAt must be: 'requested' with null fails, and so does 'off' with a
 * time. Code that has checked the status can therefore use expiresAt without a null check of its
 * own.
 */
export const KeepAwakeLeaseSchema = z.discriminatedUnion('status', [heldLease, refusedLease])
export type KeepAwakeLease = z.infer<typeof KeepAwakeLeaseSchema>

/** The life of the brain's process, as the owner sees it. */
export const BackgroundStateSchema = z.strictObject({
  state: z.enum(['starting', 'ready', 'restarting', 'failed', 'stopped']),
  startedAt: CanonicalTimeSchema.nullable(),
  uptimeMs: countSchema,
  /** Launches after the first. */
  restartCount: countSchema,
  at: CanonicalTimeSchema,
})
export type BackgroundState = z.infer<typeof BackgroundStateSchema>

export const PowerStateSchema = z.strictObject({
  state: z.enum(['awake', 'resuming', 'suspended']),
  supply: PowerSupplySchema,
  keepAwake: KeepAwakeStatusSchema,
  at: CanonicalTimeSchema,
})

export const PowerEventKindSchema = z.enum(['suspend', 'resume', 'start', 'on-ac', 'on-battery', 'lock-screen', 'unlock-screen'])
export type PowerEventKind = z.infer<typeof PowerEventKindSchema>

export const PowerEventSchema = z.strictObject({ id: IdSchema, kind: PowerEventKindSchema, at: CanonicalTimeSchema })

/** What the owner tells the brain's routines. */
export const RoutineControlSchema = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('power-event'), event: PowerEventSchema, supply: PowerSupplySchema }),
  z.strictObject({ type: z.literal('power-snapshot'), supply: PowerSupplySchema, keepAwake: KeepAwakeStatusSchema, at: CanonicalTimeSchema }),
  /** When the person was last active in a window. */
  z.strictObject({ type: z.literal('ui-active'), at: CanonicalTimeSchema }),
  z.strictObject({ type: z.literal('routines-pause'), until: CanonicalTimeSchema }),
  z.strictObject({ type: z.literal('routines-resume') }),
])
export type RoutineControl = z.infer<typeof RoutineControlSchema>
