import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { AbsolutePathSchema } from '../common/path.ts'
import { ExecutionLocationTargetSchema } from '../execution/location.ts'
import { DeliveryItemSchema } from '../receipts/delivery.ts'
import { AcceptanceSchema, DeliverablePathSchema, DeliverableSchema, workKey } from '../skills/delivery.ts'

/** Hand-offs in one cycle of a group. */
export const HANDOFF_LIMIT = 16
/** Files that a coordinator may ask for with one task. */
export const HANDOFF_FILES = 5
/** Files that a check result names. */
export const HANDOFF_ARTIFACTS = 10
export const HANDOFF_ITEMS = 30

/** "returned" work went back to the member as a new task. */
export const HandoffStateSchema = z.enum(['pending', 'met', 'returned', 'unmet'])
export type HandoffState = z.infer<typeof HandoffStateSchema>

/** What a coordinator expects back from a member, fixed when the task is given. */
export const HandoffSpecSchema = z.strictObject({
  /** Where the results are to be found; set by the program, never taken from a model. */
  deliveryLocation: z
    .strictObject({
      workspaceRoot: AbsolutePathSchema.check(maxLength(4096)),
      location: z
        .strictObject({ target: ExecutionLocationTargetSchema, platform: z.enum(['darwin', 'win32', 'linux']) })
        .optional(),
      workspaceRevision: countSchema.optional(),
      originals: z
        .array(z.strictObject({ path: DeliverablePathSchema, original: z.string().min(1).check(maxLength(4096)) }))
        .max(20),
    })
    .optional(),
  /** The plan's step that the task serves. */
  workflowStep: z.strictObject({ workflowRunId: IdSchema, stepId: workKey }).optional(),
  workflow: z
    .strictObject({ skillId: IdSchema, name: z.string().min(1).check(maxLength(200)), version: z.int().positive().nullable() })
    .nullable(),
  files: z.array(DeliverablePathSchema).max(10),
  form: z.string().check(maxLength(500)).nullable(),
  /** Judged by the coordinator. */
  condition: z.string().check(maxLength(1000)).nullable(),
  deliverables: z.array(DeliverableSchema).max(20),
  acceptance: z.array(AcceptanceSchema).max(20),
})
export type HandoffSpec = z.infer<typeof HandoffSpecSchema>

const folder = z.string().min(1).check(maxLength(4096))

/** The workflow run that was prepared for the member. */
export const HandoffPipelineSchema = z.strictObject({
  skillId: IdSchema,
  name: z.string().min(1).check(maxLength(200)),
  folder,
  params: z.array(z.strictObject({ name: z.string().check(maxLength(40)), value: z.string().check(maxLength(1000)) })).max(20),
  inputs: z
    .array(
      z.strictObject({
        name: z.string().check(maxLength(40)),
        kind: z.enum(['folder', 'file', 'text']),
        value: z.string().check(maxLength(4000)),
      }),
    )
    .max(12),
  /** The attempt that was sent back. */
  previous: z.strictObject({ folder, files: z.array(z.string().check(maxLength(500))).max(20) }).optional(),
})
export type HandoffPipeline = z.infer<typeof HandoffPipelineSchema>

/** The program's check of what the member delivered. */
export const HandoffResultSchema = z.strictObject({
  items: z.array(DeliveryItemSchema).max(HANDOFF_ITEMS),
  artifacts: z.array(z.string().min(1).check(maxLength(500))).max(HANDOFF_ARTIFACTS),
  durationMs: countSchema,
  /** The person closed the task by hand. */
  userResolved: z.boolean().optional(),
  /** Nothing could be checked: the coordinator judges. */
  unavailable: z.boolean().optional(),
})
export type HandoffResult = z.infer<typeof HandoffResultSchema>

/** The hand-off as its task shows it. */
export const GroupTaskHandoffSchema = z.strictObject({
  workflow: z.string().check(maxLength(200)).nullable(),
  files: z.array(z.string().check(maxLength(200))).max(10),
  form: z.string().check(maxLength(500)).nullable(),
  acceptance: z.array(z.strictObject({ id: z.string().check(maxLength(40)), text: z.string().check(maxLength(300)).nullable() })).max(20),
  condition: z.string().check(maxLength(1000)).nullable(),
  state: HandoffStateSchema,
  userConfirmed: z.boolean().optional(),
  /** The task that this one sends back. */
  returnOf: IdSchema.nullable(),
  items: z.array(DeliveryItemSchema).max(HANDOFF_ITEMS),
  artifacts: z.array(z.string().check(maxLength(500))).max(HANDOFF_ARTIFACTS),
})
export type GroupTaskHandoff = z.infer<typeof GroupTaskHandoffSchema>
