import { randomUUID } from 'node:crypto'
import { isAbsolute, relative, sep } from 'node:path'

import type * as z from 'zod'

import type { Bot } from '#contract/bots/bot.ts'
import { type GroupExecutionPlan, GroupExecutionPlanSchema } from '#contract/groups/executionPlan.ts'
import { GroupPlanSchema } from '#contract/groups/plan.ts'
import type { GroupPlanCard, PlanDeliverySchema } from '#contract/groups/planCard.ts'
import type { PlanToolDeclaredObjectSchema } from '#contract/groups/planTool.ts'

import { groupPlans as words } from '../../words/groupPlans.ts'
import { ownerOf } from './owners.ts'

/** A plan as the coordinator's model wrote it. */
export type ProposedPlan = z.output<typeof PlanToolDeclaredObjectSchema>
type Rewrites = z.infer<typeof PlanDeliverySchema>['rewrites']

export interface Origin extends Pick<GroupPlanCard, 'groupId' | 'originRunId' | 'cycleId' | 'budgetRootRunId' | 'budgetUsd' | 'replacesWorkflowRunId'> {
  readonly members: readonly Bot[]
  /** The main working folder of the group. */
  readonly folder: string
}

/** Makes a card of a proposal. What is wrong with that is thrown in words for the model. */
export function cardOf({ disposition, ...proposal }: ProposedPlan, { members, folder, replacesWorkflowRunId, ...origin }: Origin): GroupPlanCard {
  const rewrites: Rewrites = []
  const owners = proposal.steps.map((step) => ({ stepId: step.id, botId: ownerOf(members, step.owner).id }))
  const steps = proposal.steps.map((step, index) => {
    const { deliverables = [], acceptance = [] } = step
    // Members follow no methods of their own yet.
    if ('method' in step) throw new Error(words.noMethod(step.method, members.find(({ id }) => id === owners[index]?.botId)?.name ?? ''))
    const files = deliverables.map((file) => {
      const path = pathIn(folder, file.path)
      if (path !== file.path) rewrites.push({ stepId: step.id, deliverableId: file.id, from: file.path, to: path })
      return { ...file, path }
    })
    return { ...step, deliverables: files, acceptance, dependsOn: neededSteps(step, proposal.steps) }
  })
  const plan = GroupPlanSchema.safeParse({ ...proposal, steps })
  if (!plan.success) throw new Error(words.invalid(plan.error.issues))
  const dropped = proposal.steps.reduce((sum, { dependsOn }, index) => sum + dependsOn.length - (steps[index]?.dependsOn.length ?? 0), 0)
  const card: GroupPlanCard = {
    schemaVersion: 1, id: randomUUID(), ...origin, status: 'pending', confirmedByUser: false, plan: plan.data, owners,
    delivery: { workspaceRoot: folder, folder, rewrites },
    ...(replacesWorkflowRunId !== undefined && { replacesWorkflowRunId }),
    ...(dropped > 0 && { droppedDependencies: dropped }),
    ...(disposition && { disposition }),
  }
  // A plan that could not be carried out must not be offered.
  const execution = GroupExecutionPlanSchema.safeParse(executionOf(card))
  if (!execution.success) throw new Error(words.invalid(execution.error.issues))
  return card
}

/** The plan as the program carries it out. */
export function executionOf({ id: planId, originRunId, plan, owners }: Pick<GroupPlanCard, 'id' | 'originRunId' | 'plan' | 'owners'>): z.input<typeof GroupExecutionPlanSchema> & Pick<GroupExecutionPlan, 'source'> {
  const steps = plan.steps.map(({ id, title, task, dependsOn, deliverables, acceptance, inputs, owner }) => {
    const botId = owners.find(({ stepId }) => stepId === id)?.botId
    return { id, title, task, dependsOn, deliverables, acceptance, inputs, owner: botId === undefined ? owner : { botId } }
  })
  return { source: { kind: 'dynamic', planId, originRunId }, name: plan.name, contract: { steps } }
}

/** Models write paths from wherever they look. */
function pathIn(folder: string, path: string): string {
  const inside = isAbsolute(path) ? relative(folder, path) : path
  const parts = inside.split(sep === '\\' ? /[\\/]/ : '/').filter((part) => part !== '' && part !== '.')
  if (parts.length === 0 || parts.includes('..') || isAbsolute(inside)) throw new Error(words.outside(path))
  return parts.join('/')
}

/**
 * Steps wait only for what they build on. One that says what it reads needs no other step, unless its task speaks of that:
 * the order may matter where no file is handed over.
 */
function neededSteps({ dependsOn, inputs, task }: ProposedPlan['steps'][number], steps: ProposedPlan['steps']): string[] {
  if (inputs.length === 0) return dependsOn
  return dependsOn.filter((id) => {
    const before = steps.find((step) => step.id === id)
    const names = before ? [id, before.title, ...(before.deliverables ?? []).map(({ path }) => path)] : []
    return !before || inputs.some(({ stepId }) => stepId === id) || names.some((name) => task.includes(name))
  })
}
