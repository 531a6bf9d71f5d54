import { type Readable, useStore } from '../base/stores/store.ts'
import { type NextReply, nextReply } from '../composer/suggestion/nextReply.ts'
import { isTaskActive, type TopicExecution } from '../execution/topicExecution.ts'
import { useChatNotices } from '../messages/notices/useNotices.ts'
import type { ChatSnapshot } from './session/snapshot.ts'
import { noExecution } from './useModeControl.ts'

/** What the person could say to the Bot's last reply; nothing while work goes on. */
export function useSuggestedReply(source: Readable<ChatSnapshot>, execution: TopicExecution | undefined): NextReply | undefined {
  const notices = useChatNotices(useStore(source, ({ conversationId }) => conversationId))
  const { mode, plan, isWorking } = useStore(execution ?? noExecution, ({ settings, plan: known, tasks }) => ({
    mode: settings?.mode,
    plan: known,
    isWorking: tasks.some(isTaskActive),
  }))
  return useStore(source, ({ conversationId, messages, pending }) =>
    isWorking || pending ? undefined : nextReply({ conversationId, messages, notices, plan, mode }),
  )
}
