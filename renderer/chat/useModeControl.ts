import { Store, useStore } from '../base/stores/store.ts'
import type { ModeControl } from '../composer/mode/ModeSwitch.tsx'
import type { ExecutionState, TopicExecution } from '../execution/topicExecution.ts'
import type { Chat } from './session/useChat.ts'

export const noExecution = new Store<ExecutionState>({ tasks: [], earlier: null, commands: [], loading: true })

/** Whether the Bot acts or only plans. Of a topic that begins with its first message, the page remembers it until then. */
export function useModeControl({ source, controller }: Chat, execution: TopicExecution | undefined): ModeControl {
  const { isNew, first } = useStore(source, ({ historyReady, conversationId, beginning }) => ({
    isNew: historyReady && conversationId === undefined,
    first: beginning.mode,
  }))
  const { mode, failed } = useStore(execution ?? noExecution, ({ settings, error }) => ({ mode: settings?.mode, failed: error !== undefined }))
  if (isNew) return { mode: first, ready: controller !== undefined, change: (next) => controller?.setBeginning({ mode: next }) }
  return { mode: mode ?? first, ready: mode !== undefined && !failed, change: (next) => void execution?.changeMode(next) }
}
