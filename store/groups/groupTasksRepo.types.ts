import type { Page } from '#contract/common/page.ts'
import type { GroupTask, GroupTaskStatus } from '#contract/groups/task.ts'
import type { ModelOverride } from '#contract/providers/modelReference.ts'

/** Takes secrets out of what Bots wrote; given to the repository when it is made. */
export type TaskRedactor = (text: string) => string

export type NewGroupTask = Pick<GroupTask, 'groupId' | 'assigneeBotId' | 'createdByBotId' | 'title' | 'instructions' | 'executionMode'>
export type TaskOrigin = 'user' | 'coordinator'

export interface GroupTaskSummary {
  openCount: number
  closedCount: number
  batches: { messageId: string; count: number; done: number }[]
  collaborations: { messageId: string; targetBotId: string; runId: string; threadId: string | null; status: string }[]
}

/** The tasks of a group, each with a thread under the main topic. */
export interface GroupTasksRepo {
  get(id: string): GroupTask | undefined
  forThread(conversationId: string): GroupTask | undefined
  setTaskModel(id: string, override: ModelOverride | null): void
  openForBot(groupId: string, botId: string, page?: Page): GroupTask[]
  /** Spaces and punctuation don't count. */
  findOpenTitle(groupId: string, botId: string, title: string): GroupTask | undefined
  cancelOpen(groupId: string, botId?: string): GroupTask[]
  /** Tasks of the current main topic without those that a plain reply closed. */
  list(groupId: string, page?: Page, status?: GroupTaskStatus, filter?: { origin?: TaskOrigin; section?: 'open' | 'closed' }): GroupTask[]
  listForGroup(groupId: string, page?: Page, status?: GroupTaskStatus): GroupTask[]
  create(task: NewGroupTask): GroupTask
  /** A plain reply answered the person: done without a summary, and out of the lists. */
  closeQuiet(id: string, botId: string): GroupTask | undefined
  /** The first finish wins. */
  finish(id: string, botId: string, status: 'done' | 'cancelled', summary?: string): GroupTask
  serialFallback(id: string): GroupTask | undefined
  bindSource(id: string, runId: string): GroupTask | undefined
  bindUserSource(id: string, messageId: string): GroupTask | undefined
  hasPendingChildren(id: string): boolean
  summary(query: { groupId: string; origin?: TaskOrigin; messageIds?: string[] }): GroupTaskSummary
}

/** Derives from runs, approvals and steps what a task is doing and where it came from. Writes only the sources. */
export interface GroupTaskSourcesRepo {
  decorate(task: GroupTask): GroupTask
  bind(taskId: string, runId: string): void
  bindUser(taskId: string, messageId: string): void
  activity(taskId: string, groupId: string, assigneeBotId: string, threadId: string, open: boolean): NonNullable<GroupTask['activity']>
  hasPendingAssignments(taskId: string): boolean
  hasPendingExecutions(taskId: string): boolean
  hasPendingChildren(taskId: string): boolean
  summary(query: { groupId: string; origin?: TaskOrigin; messageIds?: string[] }): GroupTaskSummary
}
