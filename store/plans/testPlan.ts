/*
 * Builds a complete card for tests from the three ids a caller must give, with defaults for the
 * rest.
 */
import type { GroupPlanCard } from '#contract/groups/planCard.ts'

/** A plan of one step that waits for the person. */
export function createPlanCard(
  fields: Pick<GroupPlanCard, 'groupId' | 'cycleId' | 'originRunId'> & Partial<GroupPlanCard>,
): GroupPlanCard {
  const id = fields.id ?? crypto.randomUUID()
  // The ids refer to each other: `owners` names the step 'write', and the acceptance check names
  // the deliverable 'text'.
  const step = {
    id: 'write',
    title: 'Write',
    owner: { role: 'writer' },
    task: 'Write it',
    dependsOn: [],
    inputs: [],
    deliverables: [{ id: 'text', path: 'text.md', kind: 'md' as const }],
    acceptance: [{ id: 'there', check: 'exists' as const, deliverable: 'text' }],
    maxFixRounds: 2,
  }
  // `fields` comes last, so a given `budgetRootRunId` or `status` wins over the default here.
  return {
    schemaVersion: 1,
    id,
    budgetRootRunId: fields.originRunId,
    status: 'pending',
    confirmedByUser: false,
    plan: { name: 'Plan', estimatedCostUsd: 1, steps: [step] },
    owners: [{ stepId: 'write', botId: crypto.randomUUID() }],
    budgetUsd: null,
    ...fields,
  }
}
