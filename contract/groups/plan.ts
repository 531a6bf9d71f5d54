import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { plainText } from '../common/text.ts'
import { AcceptanceSchema, acceptanceTargetIssue, DeliverableSchema, workKey } from '../skills/delivery.ts'

export const GROUP_PLAN_MAX_STEPS = 20
/** Counts the plan as compact JSON. */
export const GROUP_PLAN_MAX_CHARS = 64_000

/** Words that every object answers to and that therefore name no step. */
const RESERVED: ReadonlySet<string> = new Set(['__proto__', 'constructor', 'prototype'])
export const stepKey = workKey.refine((key) => !RESERVED.has(key))

export const plainLine = (limit: number) => z.string().trim().min(1).check(maxLength(limit)).refine(plainText)

export const PlanAcceptanceSchema = AcceptanceSchema.refine(({ check, text }) => check !== 'manual' || !!text, {
  error: 'acceptance_manual_text_required',
  path: ['text'],
})

export const GroupPlanStepSchema = z.strictObject({
  id: stepKey,
  title: plainLine(200),
  /** A member, or the role that it has in the group. */
  owner: z.union([z.strictObject({ botId: IdSchema }), z.strictObject({ role: plainLine(64) })]),
  /** The instructions for the member, in Markdown. */
  task: z
    .string()
    .trim()
    .min(1)
    .check(maxLength(8000))
    .refine((text) => plainText(text.replaceAll(/[\r\n\t]/g, ' '))),
  /** A method of the member that the step follows. */
  method: plainLine(80).optional(),
  dependsOn: z
    .array(stepKey)
    .max(GROUP_PLAN_MAX_STEPS - 1)
    .default([]),
  /** Deliverables of those steps that this one reads. */
  inputs: z
    .array(z.strictObject({ stepId: stepKey, deliverableId: stepKey }))
    .max(20)
    .default([]),
  deliverables: z.array(DeliverableSchema).min(1).max(10),
  acceptance: z.array(PlanAcceptanceSchema).min(1).max(20),
  /** How often a member may repair what fails its checks. */
  maxFixRounds: z.int().min(0).max(2).default(2),
})
export type GroupPlanStep = z.infer<typeof GroupPlanStepSchema>

export const GroupPlanObjectSchema = z.strictObject({
  name: plainLine(200),
  /** Informs the person; it limits nothing. */
  estimatedCostUsd: z.number().min(0).max(10_000),
  requiresConfirmation: z.boolean().optional(),
  steps: z.array(GroupPlanStepSchema).min(1).max(GROUP_PLAN_MAX_STEPS),
})

/** The steps into which a group's coordinator splits a request. */
export const GroupPlanSchema = GroupPlanObjectSchema.superRefine((plan, context) => {
  const report = (message: string, ...path: (string | number)[]) => context.addIssue({ code: 'custom', message, path })
  const { steps } = plan
  const byId = new Map(steps.map((step) => [step.id, step]))
  const cyclic = cycleFinder(byId)
  const outputs = new Set<string>()

  for (const index of repeated(steps.map(({ id }) => id))) report('plan_duplicate_id', 'steps', index)

  for (const [index, step] of steps.entries()) {
    const at = ['steps', index] as const
    const deliverables = new Map(step.deliverables.map((deliverable) => [deliverable.id, deliverable]))

    for (const position of repeated(step.dependsOn)) report('plan_duplicate_id', ...at, 'dependsOn', position)
    for (const id of step.dependsOn) {
      if (id === step.id || !byId.has(id)) report('plan_dependency_missing', ...at, 'dependsOn')
    }
    if (cyclic(step)) report('plan_dependency_cycle', ...at, 'dependsOn')

    for (const position of repeated(step.deliverables.map(({ id }) => id))) {
      report('plan_duplicate_id', ...at, 'deliverables', position)
    }
    for (const position of repeated(step.acceptance.map(({ id }) => id))) {
      report('plan_duplicate_id', ...at, 'acceptance', position)
    }

    for (const [position, { id, path }] of step.deliverables.entries()) {
      // File systems that ignore case or Unicode variants would let one file overwrite the other.
      const output = path.normalize('NFKC').toLowerCase()
      if (outputs.has(output)) report('plan_output_collision', ...at, 'deliverables', position, 'path')
      outputs.add(output)
      const isChecked = step.acceptance.some(({ check, deliverable }) => check !== 'manual' && deliverable === id)
      if (!isChecked) report('plan_automatic_check_required', ...at, 'deliverables', position)
    }

    for (const [position, item] of step.acceptance.entries()) {
      const target = item.deliverable === undefined ? undefined : deliverables.get(item.deliverable)
      const isManual = item.check === 'manual'
      if (isManual && !item.text) report('plan_manual_text_required', ...at, 'acceptance', position, 'text')
      if (!target && (!isManual || item.deliverable !== undefined)) {
        report('plan_deliverable_missing', ...at, 'acceptance', position, 'deliverable')
      }
      const issue = target && !isManual ? acceptanceTargetIssue(item, target) : undefined
      if (issue) report(`plan_${issue}`, ...at, 'acceptance', position, 'check')
    }

    for (const [position, { stepId, deliverableId }] of step.inputs.entries()) {
      const produced = step.dependsOn.includes(stepId) ? byId.get(stepId)?.deliverables : undefined
      if (!produced?.some(({ id }) => id === deliverableId)) {
        report('plan_input_reference_invalid', ...at, 'inputs', position)
      }
    }
  }

  if (JSON.stringify(plan).length > GROUP_PLAN_MAX_CHARS) report('plan_size_invalid')
})
export type GroupPlan = z.infer<typeof GroupPlanSchema>

/** The places at which a value stands that stood earlier in the list. */
function repeated(values: readonly string[]): number[] {
  const seen = new Set<string>()
  return values.flatMap((value, index) => {
    if (seen.has(value)) return [index]
    seen.add(value)
    return []
  })
}

/** Tells of each step whether a circle of dependencies can be reached from it. */
function cycleFinder(steps: ReadonlyMap<string, GroupPlanStep>): (step: GroupPlanStep) => boolean {
  const state = new Map<string, 'open' | 'sound'>()
  return function reachesCycle({ id, dependsOn }): boolean {
    const known = state.get(id)
    if (known) return known === 'open'
    state.set(id, 'open')
    const found = dependsOn.some((dependency) => {
      const step = steps.get(dependency)
      return step !== undefined && reachesCycle(step)
    })
    // A step on a circle stays open, so that whatever depends on it is found, too.
    if (!found) state.set(id, 'sound')
    return found
  }
}
