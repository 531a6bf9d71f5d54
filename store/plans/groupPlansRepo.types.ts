/*
 * Declares the contract by which other code looks up, counts and writes plan cards, with no
 * implementation of its own.
 */
import type { Message } from '#contract/chat/message.ts'
import type { GroupPlanAttempts, GroupPlanCard } from '#contract/groups/planCard.ts'

export interface StoredPlan {
  message: Message
  card: GroupPlanCard
}

/** Plan cards, which live in the usage of the coordinator's messages. The sources of the inbox read them from here. */
export interface GroupPlansRepo {
  get(messageId: string): StoredPlan | undefined
  forCycle(topicId: string, cycleId: string): StoredPlan | undefined
  byCardId(topicId: string, cardId: string): StoredPlan | undefined
  forVerification(topicId: string, cycleId: string, sourceRunId: string): StoredPlan | undefined
  /**
   * Results come in pages, so `after` is the last messageId of the page before.
   */
  pendingVerifications(after?: string): { messageId: string; sourceRunId: string; workflowRunId?: string }[]
  /**
   * These are ids of cards, not of messages, and `after` is one too.
   */
  completedVerificationPlans(since: string, after?: string): string[]
  attempts(groupId: string, cycleId: string, botId: string, originRunId?: string): number
  attemptState(groupId: string, cycleId: string): GroupPlanAttempts | undefined
  saveAttemptState(groupId: string, state: GroupPlanAttempts): void
  create(topicId: string, botId: string, card: GroupPlanCard): Message
  /**
   * Throws `group_plan_missing` unless the message already holds a card with the same id.
   */
  update(messageId: string, card: GroupPlanCard): GroupPlanCard
}
