/*
 * Makes example tasks and answers the calls about them from a plain array. The handlers look into
 * `tasks` at each call, so a caller that replaces an entry sees it at the next reading.
 */
import type { Group } from '#contract/groups/group.ts'
import type { GroupTask } from '#contract/groups/task.ts'

import type { BrainPeer } from '../../base/rpc.ts'

const time = (minute: number): string => new Date(Date.UTC(2026, 2, 4, 8, minute)).toISOString()

/** A task for tests and the gallery; the number makes its id. */
export function exampleGroupTask({ id: groupId, coordinatorBotId, members }: Group, index: number, title: string, changes: Partial<GroupTask> = {}): GroupTask {
  // Index 7 gives a task id ending in `50007` and a thread id ending in `60007`; three digits
  // leave room for 0 to 999.
  const id = (kind: number): string => `00000000-0000-4000-8000-0000000${kind}0${String(index).padStart(3, '0')}`
  // `changes` comes last and wins over the defaults, even with an explicit `undefined`.
  return {
    id: id(5), groupId, threadConversationId: id(6), assigneeBotId: members[1]?.botId ?? '', createdByBotId: coordinatorBotId, title, instructions: title,
    status: 'open', summary: null, createdAt: time(index), finishedAt: null, activity: { state: 'running' }, ...changes,
  }
}

/** Answers what the pages ask about the tasks of a group. */
export function playTasks(brain: BrainPeer, tasks: readonly GroupTask[]): void {
  // Whatever isn't open counts as closed, so done and cancelled tasks share a section; without a
  // section all are listed.
  const inSection = (section?: 'open' | 'closed') => tasks.filter(({ status }) => !section || (status === 'open') === (section === 'open'))
  brain.handle('groups.tasks', ({ section, before, limit = 50 }) => {
    const listed = inSection(section)
    // No `before` gives -1 + 1 = 0, the start; a cursor at position 49 goes on at 50.
    const from = listed.findIndex(({ id }) => id === before) + 1
    return listed.slice(from, from + limit)
  })
  brain.handle('groups.tasks.summary', () => ({ openCount: inSection('open').length, closedCount: inSection('closed').length, batches: [], collaborations: [] }))
  brain.handle('groups.tasks.brief', () => null)
  brain.handle('groups.tasks.execution', () => ({ items: [], nextBefore: null, checkpoint: null, resultMessageId: null }))
  brain.handle('groups.tasks.history', () => ({ messages: [], nextBefore: null }))
  brain.handle('groups.plan.current', () => null)
  brain.handle('groups.state', () => ({ rounds: 0, limited: false, handoffs: 0 }))
}
