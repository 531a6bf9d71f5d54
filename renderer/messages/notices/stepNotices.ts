import { createContext, useContext, useMemo } from 'react'

import type { ChatNotice } from '#contract/notices/notice.ts'

import { stepOfNotice } from './placedNotices.ts'

export type AgentWarning = Extract<ChatNotice, { kind: 'agent_warning' }>

/** All notices of the conversation; those on a step are shown by that step. */
export const NoticesContext = createContext<readonly ChatNotice[]>([])

/** What the sandbox stopped in a run, by the step that it stopped. */
export function useStepNotices(runId: string): ReadonlyMap<string, readonly AgentWarning[]> {
  const notices = useContext(NoticesContext)
  return useMemo(() => {
    const own = notices.filter((notice): notice is AgentWarning => notice.kind === 'agent_warning' && notice.runId === runId)
    return Map.groupBy(own, (notice) => stepOfNotice(notice) ?? '')
  }, [notices, runId])
}
