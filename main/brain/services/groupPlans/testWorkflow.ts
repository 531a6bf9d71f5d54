/*
 * Builds a running workflow for tests from little more than step ids, filling in a definition and
 * a fresh stored step for each. Steps without a botId share one bot, which is also the
 * coordinator.
 */
import { randomUUID } from 'node:crypto'

import type { ContractStep } from '#contract/skills/contract.ts'
import type { GroupWorkflow } from '#store/plans/groupWorkflowsRepo.ts'

import { newStep } from './steps.ts'

/** A plan at its beginning, whose steps write a file each. */
export function createWorkflow(steps: readonly (Pick<ContractStep, 'id'> & Partial<ContractStep> & { botId?: string })[], fields: Partial<GroupWorkflow> = {}): GroupWorkflow {
  const [bot, runId] = [randomUUID(), randomUUID()]
  // The given fields are spread last and replace the defaults whole. A bare id of a gives the file
  // a.md with one check that it exists.
  const definitions = steps.map(({ botId = bot, ...step }): ContractStep => ({
    title: step.id, owner: { botId }, task: `Write ${step.id}`, dependsOn: [],
    deliverables: [{ id: 'text', path: `${step.id}.md`, kind: 'md' }], acceptance: [{ id: 'there', check: 'exists', deliverable: 'text' }], ...step,
  }))
  // Overrides come last and aren't merged: passing progress, for instance, replaces the whole
  // object.
  return {
    id: randomUUID(), groupId: randomUUID(), cycleId: randomUUID(), coordinatorBotId: bot, sourceMessageId: null, budgetRootRunId: runId,
    status: 'running', finishedAt: null, source: { kind: 'dynamic', planId: randomUUID(), originRunId: runId }, name: 'Plan', inputs: [],
    contract: { inputs: [], prechecks: [], deliverables: [], acceptance: [], steps: definitions, stop: [], maxFixRounds: 2 },
    topicId: randomUUID(), goal: null, progress: { stoppedReason: null },
    steps: steps.map(({ id, botId = bot }) => newStep(id, botId, 2)), ...fields,
  }
}
