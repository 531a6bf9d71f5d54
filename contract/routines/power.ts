import * as z from 'zod'

const id = z.uuidv4()
const time = z.iso.datetime({ precision: 3 })

export const PowerSupplySchema = z.enum(['ac', 'battery', 'unknown'])
export type PowerSupply = z.infer<typeof PowerSupplySchema>

/** "unsupported": the system's block on sleeping could not be taken or released. */
export const KeepAwakeStatusSchema = z.enum(['requested', 'unsupported', 'off'])
export type KeepAwakeStatus = z.infer<typeof KeepAwakeStatusSchema>

export const KeepAwakeRequestSchema = z.strictObject({
  mode: z.enum(['on_ac', 'always', 'never']),
  reason: z.enum(['upcoming', 'running', 'waiting', 'none']),
  leaseId: id,
  leaseMs: z.int().min(1_000).max(1_800_000),
})
export type KeepAwakeRequest = z.infer<typeof KeepAwakeRequestSchema>

const heldLease = z.strictObject({ status: z.literal('requested'), leaseId: id, expiresAt: time })
const refusedLease = z.strictObject({ status: z.enum(['unsupported', 'off']), leaseId: id, expiresAt: z.null() })
export const KeepAwakeLeaseSchema = z.discriminatedUnion('status', [heldLease, refusedLease])
export type KeepAwakeLease = z.infer<typeof KeepAwakeLeaseSchema>

/** The life of the brain's process, as the owner sees it. */
export const BackgroundStateSchema = z.strictObject({
  state: z.enum(['starting', 'ready', 'restarting', 'failed', 'stopped']),
  startedAt: time.nullable(),
  uptimeMs: z.int().nonnegative(),
  /** Launches after the first. */
  restartCount: z.int().nonnegative(),
  at: time,
})
export type BackgroundState = z.infer<typeof BackgroundStateSchema>

export const PowerStateSchema = z.strictObject({
  state: z.enum(['awake', 'resuming', 'suspended']),
  supply: PowerSupplySchema,
  keepAwake: KeepAwakeStatusSchema,
  at: time,
})

export const PowerEventKindSchema = z.enum(['suspend', 'resume', 'start', 'on-ac', 'on-battery', 'lock-screen', 'unlock-screen'])
export type PowerEventKind = z.infer<typeof PowerEventKindSchema>

export const PowerEventSchema = z.strictObject({ id, kind: PowerEventKindSchema, at: time })

/** What the owner tells the brain's routines. */
export const RoutineControlSchema = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('power-event'), event: PowerEventSchema, supply: PowerSupplySchema }),
  z.strictObject({ type: z.literal('power-snapshot'), supply: PowerSupplySchema, keepAwake: KeepAwakeStatusSchema, at: time }),
  /** When the person was last active in a window. */
  z.strictObject({ type: z.literal('ui-active'), at: time }),
  z.strictObject({ type: z.literal('routines-pause'), until: time }),
  z.strictObject({ type: z.literal('routines-resume') }),
])
export type RoutineControl = z.infer<typeof RoutineControlSchema>
