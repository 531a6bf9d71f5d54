/*
 * Works out a snapshot of a group's progress on one request, starting from the receipt that names
 * its topic, cycle and first run. It gathers the runs, tasks and workflows of that cycle, finds
 * which runs are still active, and lets stateOf choose one state from them. It reads the store and
 * writes nothing, so it can be called again at any time for a fresh picture.
 */
import type { AcpGroupRunReceipt, AcpGroupSnapshot } from '#contract/groups/acpRun.ts'
import { userQuestionPause } from '#contract/execution/question.ts'
import type { Run as RunRecord } from '#contract/runs/run.ts'

import type { Brain } from '../../brain.ts'

const MAX_RUNS = 512
const MAX_WORKFLOWS = 128

/** How far a group has come with what an editor asked it for. */
export function editorTurn(brain: Brain, receipt: AcpGroupRunReceipt): AcpGroupSnapshot {
  const { groupAcp, runs, childTasks } = brain.store
  const { groupId, topicId, cycleId, runId, budgetRootRunId } = receipt
  // The receipt's own run comes first, so the cut to MAX_RUNS can't drop it; stateOf reports a
  // stale group when it doesn't find that run.
  const runIds = [...new Set([runId, ...groupAcp.runIds(groupId, topicId, cycleId)])]
  const records = runIds.slice(0, MAX_RUNS).flatMap((id) => runs.get(id) ?? [])
  const tasks = groupAcp.tasks(groupId, topicId, cycleId)
  const workflowRunIds = groupAcp.workflowIds(groupId, topicId, cycleId)
  // A finished run still counts as active while it has background work.
  const activeRunIds = records.filter(({ id, finishedAt }) => finishedAt === null || groupAcp.backgroundActive(id)).map(({ id }) => id)
  const drained = activeRunIds.length === 0 && childTasks.liveOf(budgetRootRunId).length === 0
  // Measured on the full lists, before they are cut. With 513 runs the state is failed, though the
  // snapshot still lists up to 512 of them.
  const isTooLarge = runIds.length > MAX_RUNS || tasks.length > MAX_RUNS || workflowRunIds.length > MAX_WORKFLOWS
  const [state, failureCode] = isTooLarge ? ['failed', 'group_acp_failed'] as const : stateOf(brain, receipt, records, drained)
  const terminal = ['completed', 'failed', 'cancelled'].includes(state)
  return {
    ...receipt,
    runIds: records.map(({ id }) => id),
    state, activeRunIds, drained, terminal,
    complete: state === 'completed' && drained,
    conversationIds: [...new Set(records.map(({ conversationId }) => conversationId))],
    taskIds: tasks.slice(0, MAX_RUNS).map(({ id }) => id),
    workflowRunIds: workflowRunIds.slice(0, MAX_WORKFLOWS),
    ...(failureCode && { failureCode }),
    runs: records.map(({ id, botId, conversationId, status }) => ({ runId: id, botId, conversationId, status })),
  }
}

type State = readonly [AcpGroupSnapshot['state'], AcpGroupSnapshot['failureCode']?]

/**
 * The first case that fits wins, so the order matters. A stop by the user outranks errors, and a
 * pending approval is looked for before the drained check, because a run that waits for one may
 * still be active and would otherwise be reported as running.
 */
function stateOf({ store }: Brain, { groupId, topicId, cycleId, runId }: AcpGroupRunReceipt, records: readonly RunRecord[], drained: boolean): State {
  const { groupAcp, groups, groupAssignments, groupCycles, groupPlans, groupWorkflows, messages } = store
  const group = groups.get(groupId)
  const first = records.find(({ id }) => id === runId)
  if (groupAcp.stopped(runId) || first?.stopReason === 'user_stopped') return ['cancelled', 'group_acp_cancelled']
  if (!group || !first) return ['failed', 'group_acp_stale']
  if (first.status === 'error') return ['failed', 'group_acp_failed']
  if (records.some(({ id }) => groupAcp.approvalPending(id))) return ['waiting_input']
  if (!drained) return ['running']

  const isAsking = records.some(({ messageId }) => {
    const reply = messageId === null ? undefined : messages.get(messageId)
    const pause = reply && userQuestionPause(reply)
    // A reply without a question has no pause; one whose question was answered no longer holds the
    // group up.
    return pause !== undefined && !pause.answer
  })
  if (isAsking) return ['waiting_input']
  if (['pending', 'ready', 'starting'].includes(groupPlans.forCycle(topicId, cycleId)?.card.status ?? '')) return ['waiting_plan']
  const hasPlan = groupWorkflows.live(groupId).some((workflow) => workflow.cycleId === cycleId)
  // Tasks are matched by topic, plans above by cycle. With neither left the request is completed,
  // even if the group has since moved to another cycle.
  const hasTasks = groupAssignments.untold(groupId).some((task) => task.topicId === topicId)
  if (!hasPlan && !hasTasks) return ['completed']
  const cycle = groupCycles.get(groupId)
  // The person has asked the group for something else since.
  if (cycle?.cycleId !== cycleId) return ['failed', 'group_acp_stale']
  // Nothing is active here but work remains, so a pause is named before a reached limit.
  return group.paused ? ['paused'] : cycle.limited ? ['limited'] : ['running']
}
