import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { plainText } from '../common/text.ts'
import { AcceptanceCheckSchema, AcceptanceSchema, DeliverableSchema } from '../skills/delivery.ts'
import { GROUP_PLAN_MAX_STEPS, GroupPlanObjectSchema, GroupPlanStepSchema, PlanAcceptanceSchema } from './plan.ts'
import { GroupPlanDispositionSchema } from './planCard.ts'

/** What a Bot names as a path is checked once it is known where it would lie. */
export const toolDeliverables = z
  .array(DeliverableSchema.extend({ path: z.string().trim().min(1).check(maxLength(4096)).refine(plainText) }))
  .min(1)
  .max(10)

export const toolAcceptance = z.array(PlanAcceptanceSchema).min(1).max(20)

const { id, text, deliverable, min, columns } = AcceptanceSchema.shape
/** Only a person can judge without a file. */
const item = { id, deliverable: deliverable.unwrap() }

/** An acceptance item with exactly the fields that its check needs. */
export const declaredAcceptance = z.union([
  z.strictObject({ ...item, text, check: AcceptanceCheckSchema.exclude(['manual', 'minCitations', 'tableColumns']) }),
  z.strictObject({ id, deliverable, text: text.unwrap(), check: z.literal('manual') }),
  z.strictObject({ ...item, text, check: z.literal('minCitations'), min: min.unwrap() }),
  z.strictObject({ ...item, text, check: z.literal('tableColumns'), columns: columns.unwrap() }),
])

const plan = <Step extends z.ZodType>(step: Step) => GroupPlanObjectSchema.extend({ steps: z.array(step).min(1).max(GROUP_PLAN_MAX_STEPS) })

const toolStep = GroupPlanStepSchema.extend({ deliverables: toolDeliverables })

/** A step that follows one of its owner's methods may leave to that what it delivers and how it is judged. */
const toolSteps = <Acceptance extends z.ZodType>(acceptance: Acceptance) =>
  z.union([
    toolStep.omit({ method: true }).extend({ acceptance }),
    toolStep.extend({ method: GroupPlanStepSchema.shape.method.unwrap(), deliverables: toolDeliverables.optional(), acceptance: acceptance.optional() }),
  ])

/** A group's plan as a Bot hands it in with a tool call. */
export const PlanToolObjectSchema = plan(toolStep)

const disposition = GroupPlanDispositionSchema.optional()

export const PlanToolMethodObjectSchema = plan(toolSteps(toolAcceptance)).extend({ disposition })

export const PlanToolDeclaredObjectSchema = plan(toolSteps(z.array(declaredAcceptance).min(1).max(20))).extend({ disposition })
