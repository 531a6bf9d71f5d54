/*
 * Puts a workflow's open questions to the person as messages in the group's topic, and reads or
 * closes them later. A question lives as a recorded fact on an otherwise empty assistant message,
 * whose id the returned workflow keeps. While its state is pending, pendingDecision finds it;
 * recordDecision then writes the answer over the same fact. News of either change is handed to
 * afterCommit, so it follows the stored message.
 */
import { recordedFact } from '#contract/chat/usage.ts'
import { type GroupWorkflowDecision, GroupWorkflowDecisionSchema, type WorkflowBlockReason } from '#contract/groups/workflow.ts'
import type { AgentErrorCode } from '#contract/runs/errorCode.ts'
import type { GroupWorkflow, WorkflowStep } from '#store/plans/groupWorkflowsRepo.ts'

import type { Brain } from '../../brain.ts'
import { tellMessage } from '../groups/taskNews.ts'
import { definitionOf, personalChecks, withStep } from './steps.ts'

const MAX_NOTE = 500
const MAX_READING = 300

/** Why a step can't go on, with what the person should know of it. */
export interface Block {
  readonly reasonCode: WorkflowBlockReason | AgentErrorCode
  readonly note?: string | undefined
  readonly reading?: string | undefined
}

/** Asks the person about a step that its member can't bring to its end. */
export function askAboutStep(brain: Brain, workflow: GroupWorkflow, step: WorkflowStep, { reasonCode, note, reading }: Block): GroupWorkflow {
  // An empty note or reading is left out altogether, and longer ones are cut to 500 and 300
  // characters.
  const decisionMessageId = ask(brain, workflow, {
    stepId: step.stepId, title: definitionOf(workflow, step.stepId).title, ownerBotId: step.ownerBotId, attempt: step.attempt, reasonCode,
    ...(note && { note: note.slice(0, MAX_NOTE) }), ...(reading && { reading: reading.slice(0, MAX_READING) }),
  })
  // The step is blocked under the id of its question, so the message has to be created first.
  return withStep(workflow, step.stepId, { status: 'blocked', decisionMessageId })
}

/** Asks once, at the end, for all that only the person can judge. */
export function askAboutWhole(brain: Brain, workflow: GroupWorkflow): GroupWorkflow {
  const reviewSteps = personalChecks(workflow)
  // One message covers steps of several owners, so the last step to be judged lends it the owner
  // and attempt. With no personal checks there is no such step, and the call throws.
  const last = workflow.steps.find(({ stepId }) => stepId === reviewSteps.at(-1)?.stepId)
  if (!last) throw new Error('Nothing to review')
  const manualReviewMessageId = ask(brain, workflow, {
    stepId: last.stepId, title: workflow.name, ownerBotId: last.ownerBotId, attempt: last.attempt, confirmationRequired: true, reviewSteps,
  })
  return { ...workflow, status: 'waiting', manualReviewMessageId }
}

/** What the person is being asked in a message; nothing once it has been answered. */
export function pendingDecision({ store }: Brain, messageId: string | null | undefined): GroupWorkflowDecision | undefined {
  // A missing id or message gives the schema nothing to accept, so it ends as undefined, just like
  // an answered question.
  const message = messageId ? store.messages.get(messageId) : undefined
  const decision = GroupWorkflowDecisionSchema.safeParse(message && recordedFact(message, 'groupWorkflowDecision')).data
  return decision?.state === 'pending' ? decision : undefined
}

export function recordDecision(brain: Brain, messageId: string, decision: GroupWorkflowDecision, answer: Pick<GroupWorkflowDecision, 'resolution' | 'reassignedTo'>): void {
  const { store } = brain
  // The state comes last, so whatever the answer holds, the decision no longer counts as pending.
  const resolved = { ...decision, ...answer, state: 'resolved' as const }
  const message = store.messages.record(messageId, { groupWorkflowDecision: JSON.parse(JSON.stringify(resolved)) })
  if (message) store.database.afterCommit(() => tellMessage(brain, decision.groupId, message))
}

function ask(brain: Brain, { groupId, id: workflowRunId, topicId }: GroupWorkflow, question: Omit<GroupWorkflowDecision, 'groupId' | 'workflowRunId' | 'state'>): string {
  const { store } = brain
  // Parsing comes before the message is created, so an invalid question throws and leaves no
  // message behind.
  const decision = GroupWorkflowDecisionSchema.parse({ ...question, groupId, workflowRunId, state: 'pending' })
  const message = store.messages.create({
    conversationId: topicId, botId: store.groups.get(groupId)?.coordinatorBotId, role: 'assistant', status: 'done', content: '',
    usage: { groupWorkflowDecision: JSON.parse(JSON.stringify(decision)) },
  })
  store.database.afterCommit(() => tellMessage(brain, groupId, message))
  return message.id
}
