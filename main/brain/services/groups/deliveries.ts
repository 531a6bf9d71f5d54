import type { GroupTask } from '#contract/groups/task.ts'
import type { DeliveryItem } from '#contract/receipts/delivery.ts'

import type { Brain } from '../../brain.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { checkFiles } from './deliveredFiles.ts'

/** How those files stand that the coordinator wants from a task. The steps of plans have checks of their own. */
export async function lookForFiles(brain: Brain, { id, assigneeBotId, threadConversationId: topicId }: GroupTask): Promise<DeliveryItem[] | undefined> {
  const { spec } = brain.store.groupHandoffs.get(id) ?? {}
  if (!spec || spec.workflowStep) return undefined
  return checkFiles(workplaceOf(brain, { bot: { id: assigneeBotId }, topicId }).primary, spec.files)
}

/** Records what came of a task that is done. */
export async function recordDelivery(brain: Brain, task: GroupTask): Promise<void> {
  const { groupHandoffs } = brain.store
  const begun = performance.now()
  const items = await lookForFiles(brain, task)
  if (!items || brain.stopping.aborted) return
  const artifacts = items.flatMap(({ status, deliverable }) => (status === 'pass' && deliverable ? [deliverable] : []))
  groupHandoffs.setResult(task.id, { items, artifacts, durationMs: Math.round(performance.now() - begun) })
  groupHandoffs.setState(task.id, artifacts.length === items.length ? 'met' : 'unmet')
}

export const missingIn = (items: readonly DeliveryItem[] = []): string[] =>
  items.flatMap(({ status, deliverable }) => (status === 'fail' && deliverable ? [deliverable] : []))
