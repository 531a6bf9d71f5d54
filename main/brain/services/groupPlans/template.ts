/*
 * Turns a dynamic plan whose steps have all passed into a template document, and throws for any
 * other plan or a contract that is too large. A single skipped step already rules a plan out.
 */
import { GroupPlanTemplateDocumentSchema, type GroupPlanTemplateDocument } from '#contract/groups/executionPlan.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { SKILL_CONTRACT_MAX_CHARS } from '#contract/skills/contract.ts'
import type { GroupWorkflow } from '#store/plans/groupWorkflowsRepo.ts'

import { groupPlans as words } from '../../words/groupPlans.ts'

const MAX_NAME = 80

/** A plan that worked out as the draft of a workflow. */
export function templateOf({ source, status, steps, name, goal, contract }: GroupWorkflow): GroupPlanTemplateDocument {
  const isWhole = source.kind === 'dynamic' && status === 'passed' && steps.every((step) => step.status === 'passed')
  if (!isWhole) throw new RpcError(RpcErrorCodes.busy, 'group_plan_template_unavailable')
  const template = { ...contract, planTemplate: true }
  // The length is taken with the planTemplate flag included, as this is the object that goes into
  // the document.
  if (JSON.stringify(template).length > SKILL_CONTRACT_MAX_CHARS) throw new RpcError(RpcErrorCodes.busy, 'group_plan_template_too_large')
  // Trimming comes after the cut, which may leave a space at the end. The description keeps the
  // full name.
  return GroupPlanTemplateDocumentSchema.parse({
    name: name.slice(0, MAX_NAME).trim(), description: name, body: words.template(name, goal, contract.steps?.map(({ title }) => title) ?? []), contract: template,
  })
}
