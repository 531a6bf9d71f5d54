import * as z from 'zod'

const id = z.uuidv4()
const time = z.iso.datetime({ precision: 3 })
const count = z.int().nonnegative()
const name = z.string().min(1).max(40)

export const RoutineCountsSchema = z.strictObject({
  enabled: count,
  /** Paused because the person was away. */
  awayPaused: count,
  scheduled: count,
  running: count,
  waiting: count,
})

export const RoutineNextSchema = z.strictObject({ routineId: id, name, at: time, conversationId: id })

/** What the tray shows of the routines. */
export const TrayUpdateSchema = z.strictObject({
  next: RoutineNextSchema.nullable(),
  counts: RoutineCountsSchema,
  running: z.array(z.strictObject({
    /** Null for a trial run. */
    routineId: id.nullable(),
    routineRunId: id,
    runId: id,
    status: z.enum(['running', 'waiting']),
    botId: id,
    name,
    conversationId: id.nullable(),
  })).max(20),
  pausedUntil: time.nullable(),
})
export type TrayUpdate = z.infer<typeof TrayUpdateSchema>

/** A pause until the person resumes. */
export const INDEFINITE_PAUSE_UNTIL = '9999-12-31T23:59:59.999Z'

export function isIndefinitePause(until: string | null | undefined): boolean {
  return Boolean(until) && new Date(until ?? '').getUTCFullYear() >= 9000
}
