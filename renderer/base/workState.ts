import type { SidebarKey } from '#contract/sidebar/sidebar.ts'
import { sidebarKeyOf } from '#contract/sidebar/sidebarKeyOf.ts'

import type { LiveRequest, LiveRun } from './liveWork.ts'
import type { Workspace } from './workspace.ts'

/** What a conversation is at: it waits for the person, a Bot works in it, or will soon. */
export type WorkState = 'waiting' | 'running' | 'queued'

type Known = Pick<Workspace, 'runs' | 'requests'>

/** Everything that goes on with a Bot outside of groups, or in one group. */
export function conversationWork(known: Known & Pick<Workspace, 'summaries'>, key: SidebarKey): WorkState | undefined {
  if (known.summaries.get(key)?.asks) return 'waiting'
  const isOf = (run: Pick<LiveRun, 'botId' | 'groupId'>): boolean => sidebarKeyOf(run) === key
  // Only its run tells that a request comes from a group.
  return workOf(known, isOf, ({ botId, runId }) => isOf({ botId, groupId: known.runs.get(runId)?.groupId }))
}

export const topicWork = (known: Known, topicId: string): WorkState | undefined =>
  workOf(known, ({ conversationId }) => conversationId === topicId, ({ conversationId }) => conversationId === topicId)

function workOf({ runs, requests }: Known, isRun: (run: LiveRun) => boolean, isRequest: (request: LiveRequest) => boolean): WorkState | undefined {
  if ([...requests.values()].some(isRequest)) return 'waiting'
  const states = new Set([...runs.values()].filter(isRun).map(({ state }) => state))
  if (states.size === 0) return undefined
  return states.has('waiting') ? 'waiting' : states.size === 1 && states.has('queued') ? 'queued' : 'running'
}
