import * as z from 'zod'

import type { Message } from '#contract/chat/message.ts'
import {
  type GroupPlanAttempts,
  GroupPlanAttemptsSchema,
  type GroupPlanCard,
  GroupPlanCardSchema,
} from '#contract/groups/planCard.ts'

import type { SqlValue } from '../base/database.ts'
import { readSetting, writeSetting } from '../settings/settingRows.ts'
import type { Store } from '../store.ts'
import { mainTopicOf } from '../topics/mainTopic.ts'
import { hasPlan } from './planMessages.ts'

export interface StoredPlan {
  message: Message
  card: GroupPlanCard
}

export interface PendingVerification {
  messageId: string
  /** The run whose work is to be verified. */
  sourceRunId: string
  workflowRunId?: string
}

const usageSchema = z.looseObject({ groupPlan: GroupPlanCardSchema })

const attemptsKey = (groupId: string): string => `group-plan-attempts:${groupId}`

/** How many of a topic's newest messages the recovery of plans looks at, and how many plans it takes at a time. */
const recentMessages = 200
const recoveryPage = 50

/** The plan cards among the newest messages of every group's current topic, beside the group's current cycle of work. */
const recentCards = `group_cycles AS cycle
  CROSS JOIN messages INDEXED BY messages_plans
    ON messages.conversation_id = ${mainTopicOf('cycle.group_id')} AND ${hasPlan}
    AND messages.created_at >= coalesce((
      SELECT newest.created_at FROM messages AS newest WHERE newest.conversation_id = messages.conversation_id
      ORDER BY newest.created_at DESC LIMIT 1 OFFSET ${recentMessages - 1}), '')`

/** Plan cards. Each lives in the usage of the coordinator's message that shows it. */
export class GroupPlansRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(messageId: string): StoredPlan | undefined {
    const message = this.#store.messages.get(messageId)
    const card = usageSchema.safeParse(message?.usage).data?.groupPlan
    return message && card && { message, card }
  }

  /** Like the next two it tells only of the newest card, also when that one can't be read. */
  forCycle(topicId: string, cycleId: string): StoredPlan | undefined {
    return this.#newest(topicId, "usage ->> '$.groupPlan.cycleId' = ?", cycleId)
  }

  byCardId(topicId: string, cardId: string): StoredPlan | undefined {
    return this.#newest(topicId, "usage ->> '$.groupPlan.id' = ?", cardId)
  }

  forVerification(topicId: string, cycleId: string, sourceRunId: string): StoredPlan | undefined {
    const isVerification =
      "usage ->> '$.groupPlan.cycleId' = ? AND usage ->> '$.groupPlan.verification.sourceRunId' = ?"
    return this.#newest(topicId, isVerification, cycleId, sourceRunId)
  }

  /** At start-up: the verifications that are ready or were just starting, from the message after which it goes on. */
  pendingVerifications(after = ''): PendingVerification[] {
    const rows = this.#database.all<{ messageId: string; sourceRunId: string; workflowRunId: string | null }>(
      `SELECT messages.id AS messageId, usage ->> '$.groupPlan.originRunId' AS sourceRunId,
        usage ->> '$.groupPlan.verification.workflowRunId' AS workflowRunId
      FROM ${recentCards}
      WHERE messages.id > ? AND usage ->> '$.groupPlan.cycleId' = cycle.cycle_id
        AND usage ->> '$.groupPlan.status' IN ('ready', 'starting')
        AND usage ->> '$.groupPlan.verification.sourceRunId' = usage ->> '$.groupPlan.originRunId'
      ORDER BY messages.id LIMIT ?`,
      after,
      recoveryPage,
    )
    return rows.map(({ workflowRunId, ...row }) => (workflowRunId === null ? row : { ...row, workflowRunId }))
  }

  /** At start-up: the plans that passed since then, whose verification card may be missing. */
  completedVerificationPlans(since: string, after = ''): string[] {
    const rows = this.#database.all<{ id: string }>(
      `SELECT DISTINCT run.id FROM ${recentCards}
      CROSS JOIN group_workflow_runs AS run ON run.id = usage ->> '$.groupPlan.id'
        AND run.group_id = cycle.group_id AND run.cycle_id = cycle.cycle_id
      WHERE run.id > ? AND run.status = 'passed' AND run.finished_at >= ?
      ORDER BY run.id LIMIT ?`,
      after,
      since,
      recoveryPage,
    )
    return rows.map(({ id }) => id)
  }

  /**
   * How often the Bot planned in a cycle, in all of its runs or in one: the cards that could start, and the changes to
   * them that the person asked for.
   */
  attempts(groupId: string, cycleId: string, botId: string, originRunId: string | null = null): number {
    const row = this.#database.get<{ count: number }>(
      `WITH origin AS (
        SELECT id, conversation_id FROM runs
        WHERE group_id = ?1 AND cycle_id = ?2 AND bot_id = ?3 AND (?4 IS NULL OR id = ?4)
      ), cards AS MATERIALIZED (
        SELECT messages.conversation_id, usage ->> '$.groupPlan.id' AS id, usage ->> '$.groupPlan.originRunId' AS run_id,
          usage -> '$.groupPlan.startFailure' IS NOT NULL AS failed
        FROM messages
        WHERE conversation_id IN (SELECT conversation_id FROM origin) AND ${hasPlan}
          AND usage ->> '$.groupPlan.cycleId' = ?2
      )
      SELECT (SELECT count(*) FROM cards JOIN origin ON origin.id = run_id
          WHERE NOT failed AND origin.conversation_id = cards.conversation_id)
        + (SELECT count(*) FROM origin JOIN audit_log AS entry INDEXED BY audit_log_run ON entry.run_id = origin.id
          WHERE entry.kind = 'execution.todo.changed'
            AND detail ->> '$.actor' = 'user' AND detail ->> '$.reasonCode' = 'modify' AND EXISTS (
              SELECT 1 FROM cards
              WHERE cards.id = detail ->> '$.target' AND cards.conversation_id = origin.conversation_id))
        AS count`,
      groupId,
      cycleId,
      botId,
      originRunId,
    )
    return row?.count ?? 0
  }

  /** How the group's current cycle stands with its attempts; nothing once the group has moved on to another. */
  attemptState(groupId: string, cycleId: string): GroupPlanAttempts | undefined {
    const text = readSetting(this.#database, attemptsKey(groupId))
    if (text === undefined) return undefined
    const state = GroupPlanAttemptsSchema.parse(JSON.parse(text))
    return state.cycleId === cycleId ? state : undefined
  }

  saveAttemptState(groupId: string, state: GroupPlanAttempts): void {
    writeSetting(this.#database, attemptsKey(groupId), JSON.stringify(GroupPlanAttemptsSchema.parse(state)))
  }

  create(topicId: string, botId: string, card: GroupPlanCard): Message {
    return this.#store.messages.create({
      conversationId: topicId,
      botId,
      role: 'assistant',
      status: 'done',
      content: '',
      usage: usageOf(card),
    })
  }

  /** Replaces all that the message's usage held. */
  update(messageId: string, card: GroupPlanCard): GroupPlanCard {
    const usage = usageOf(card)
    return this.#database.transaction(() => {
      if (this.get(messageId)?.card.id !== card.id) throw new Error('group_plan_missing')
      this.#store.messages.update(messageId, { usage })
      return card
    })
  }

  get #database() {
    return this.#store.database
  }

  #newest(topicId: string, isWanted: string, ...values: SqlValue[]): StoredPlan | undefined {
    const row = this.#database.get<{ id: string }>(
      `SELECT id FROM messages WHERE conversation_id = ? AND ${hasPlan} AND ${isWanted} ORDER BY rowid DESC LIMIT 1`,
      topicId,
      ...values,
    )
    return row && this.get(row.id)
  }
}

const usageOf = (card: GroupPlanCard): Message['usage'] =>
  z.json().parse({ groupPlan: GroupPlanCardSchema.parse(card) })
