/*
 * Joins two stores: the execution tells the mode, the plan and whether a task is active, the chat
 * gives the messages. Only when neither is busy does nextReply choose.
 */
import type { ChatNotice } from '#contract/notices/notice.ts'

import { type Readable, useStore } from '../base/stores/store.ts'
import { type NextReply, nextReply } from '../composer/suggestion/nextReply.ts'
import { isTaskActive, type TopicExecution } from '../execution/topicExecution.ts'
import type { ChatSnapshot } from './session/snapshot.ts'
import { noExecution } from './useModeControl.ts'

/** What the person could say to the Bot's last reply; nothing while work goes on. */
export function useSuggestedReply(source: Readable<ChatSnapshot>, notices: readonly ChatNotice[], execution: TopicExecution | undefined): NextReply | undefined {
  // Without an execution the shared empty store is read, because a hook can't be skipped; having
  // no tasks, it never counts as working.
  const { mode, plan, isWorking } = useStore(execution ?? noExecution, ({ settings, plan: known, tasks }) => ({
    mode: settings?.mode,
    plan: known,
    isWorking: tasks.some(isTaskActive),
  }))
  return useStore(source, ({ conversationId, messages, pending }) =>
    isWorking || pending ? undefined : nextReply({ conversationId, messages, notices, plan, mode }),
  )
}
