import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { AcceptanceSchema, acceptanceTargetIssue, type Deliverable, DeliverableSchema, WorkflowBudgetSchema, workKey } from './delivery.ts'

/** Counts a stored contract as compact JSON. */
export const SKILL_CONTRACT_MAX_CHARS = 16_000
/** What a step reads about the steps before it, counted likewise. */
const MAX_REFERENCE_CHARS = 4500

const text = (limit: number) => z.string().min(1).check(maxLength(limit))
const inputName = text(40)

const ContractStepSchema = z.strictObject({
  id: workKey,
  title: text(200),
  owner: z.union([z.strictObject({ botId: IdSchema }), z.strictObject({ role: text(64) })]),
  /** What the owner is told, or a workflow of its own that it runs. */
  task: z.union([text(8000), z.strictObject({ skillId: IdSchema })]),
  dependsOn: z.array(workKey).max(19),
  deliverables: z.array(DeliverableSchema).max(10),
  acceptance: z.array(AcceptanceSchema).max(20),
  /** What it reads of the steps before it. */
  inputs: z.array(z.strictObject({ stepId: workKey, deliverableId: workKey })).max(20).optional(),
})
export type ContractStep = z.infer<typeof ContractStepSchema>

/** What turns a skill into a workflow: what it takes, what it has to deliver, and how far it may go. */
export const SkillContractSchema = z
  .strictObject({
    inputs: z
      .array(z.strictObject({ name: inputName, kind: z.enum(['text', 'file', 'folder', 'previous']), required: z.boolean(), description: z.string().check(maxLength(200)).optional() }))
      .max(12)
      .default([]),
    /** What has to hold before it begins: a rule that a model checks, or a fact about an input. */
    prechecks: z.array(z.union([text(300), z.strictObject({ input: inputName, check: z.enum(['exists', 'nonEmpty']) })])).max(12).default([]),
    deliverables: z.array(DeliverableSchema).max(10).default([]),
    acceptance: z.array(AcceptanceSchema).max(20).default([]),
    /** What the members of a group do, each after what it depends on. */
    steps: z.array(ContractStepSchema).max(20).optional(),
    stop: z.array(text(300)).max(3).default([]),
    maxFixRounds: z.int().min(0).max(2).default(2),
    budget: WorkflowBudgetSchema.optional(),
    model: z.strictObject({ tier: z.enum(['main', 'cheap']) }).optional(),
    state: z.strictObject({ readPrevious: z.boolean() }).optional(),
    /** A group's plan that was kept to be used again. */
    planTemplate: z.boolean().optional(),
  })
  .superRefine((contract, context) => {
    const report = (message: string, ...path: (string | number)[]) => context.addIssue({ code: 'custom', message, path })
    const { inputs, prechecks, deliverables, acceptance, planTemplate, steps = [] } = contract
    const unique = (noun: string, values: readonly string[], pathOf: (index: number) => (string | number)[]): void => {
      for (const [index, value] of values.entries()) if (values.indexOf(value) < index) report(`Duplicate ${noun}`, ...pathOf(index))
    }
    const examined = (items: typeof acceptance, files: readonly Deliverable[], message: string, ...at: (string | number)[]): void => {
      const byId = new Map(files.map((file) => [file.id, file]))
      for (const [index, item] of items.entries()) {
        if (item.check === 'manual') continue
        const target = byId.get(item.deliverable ?? '')
        if (!target) report(message, ...at, 'acceptance', index, 'deliverable')
        else if (acceptanceTargetIssue(item, target)) report('Acceptance target incompatible', ...at, 'acceptance', index, 'check')
      }
    }

    unique('input', inputs.map(({ name }) => name), (index) => ['inputs', index, 'name'])
    unique('deliverable', deliverables.map(({ id }) => id), (index) => ['deliverables', index, 'id'])
    unique('acceptance', acceptance.map(({ id }) => id), (index) => ['acceptance', index, 'id'])
    for (const [index, precheck] of prechecks.entries()) {
      const isKnown = typeof precheck === 'string' || inputs.some(({ name }) => name === precheck.input)
      if (!isKnown) report('Pre-check names no input', 'prechecks', index, 'input')
    }
    examined(acceptance, deliverables, 'Acceptance names no deliverable')
    if (planTemplate && steps.length === 0) report('Plan template needs steps', 'steps')

    const byId = new Map(steps.map((step) => [step.id, step]))
    unique('step', steps.map(({ id }) => id), (index) => ['steps', index, 'id'])
    for (const [index, step] of steps.entries()) {
      unique('step dependency', step.dependsOn, (position) => ['steps', index, 'dependsOn', position])
      for (const [position, id] of step.dependsOn.entries()) {
        if (id === step.id) report('Step cannot depend on itself', 'steps', index, 'dependsOn', position)
        else if (!byId.has(id)) report('Dependency names no step', 'steps', index, 'dependsOn', position)
      }
      unique('step deliverable', step.deliverables.map(({ id }) => id), (position) => ['steps', index, 'deliverables', position, 'id'])
      unique('step acceptance', step.acceptance.map(({ id }) => id), (position) => ['steps', index, 'acceptance', position, 'id'])
      examined(step.acceptance, step.deliverables, 'Step acceptance names no step deliverable', 'steps', index)
    }
    for (const id of new Set(steps.flatMap(({ dependsOn }) => dependsOn))) {
      const index = steps.findLastIndex((step) => step.id === id)
      if (steps[index]?.deliverables.length === 0) report('Dependency step produces no deliverable', 'steps', index, 'deliverables')
    }
    for (const [index, { dependsOn, inputs: read = [] }] of steps.entries()) {
      for (const [position, { stepId, deliverableId }] of read.entries()) {
        const produced = dependsOn.includes(stepId) ? byId.get(stepId)?.deliverables : undefined
        if (!produced?.some(({ id }) => id === deliverableId)) report('Step input names no dependency deliverable', 'steps', index, 'inputs', position)
      }
      const references = dependencyReferences(dependsOn, byId)
      if (JSON.stringify(references).length > MAX_REFERENCE_CHARS) report('Dependency references exceed step context limit', 'steps', index, 'dependsOn')
    }
    for (const index of stepsOfCycle(steps, byId)) report('Workflow step dependency cycle', 'steps', index, 'dependsOn')
  })
export type SkillContract = z.infer<typeof SkillContractSchema>

/** What a step is told about the steps that it builds on. */
const dependencyReferences = (dependsOn: readonly string[], steps: ReadonlyMap<string, ContractStep>) =>
  dependsOn.map((id) => ({ id, status: 'passed', artifacts: steps.get(id)?.deliverables.map(({ path }) => path) ?? [] }))

/** The places of the steps that lead to the first circle, and of those on it. */
function stepsOfCycle(steps: readonly ContractStep[], byId: ReadonlyMap<string, ContractStep>): number[] {
  const finished = new Set<string>()
  const path: string[] = []
  const leadsToCycle = (id: string): boolean => {
    if (path.includes(id)) return true
    if (finished.has(id)) return false
    path.push(id)
    if (byId.get(id)?.dependsOn.some((next) => byId.has(next) && leadsToCycle(next))) return true
    path.pop()
    finished.add(id)
    return false
  }
  if (!steps.some(({ id }) => leadsToCycle(id))) return []
  return path.map((id) => steps.findLastIndex((step) => step.id === id)).toSorted((a, b) => a - b)
}
