import type { Message } from '#contract/chat/message.ts'
import type { GroupTask } from '#contract/groups/task.ts'

import type { Brain } from '../../brain.ts'

/** Tells the pages how a task is now. */
export function tellTask(brain: Brain, taskId: string): GroupTask | undefined {
  const task = brain.store.groupTasks.get(taskId)
  if (task) brain.emit('group.task', { task })
  return task
}

/** Shows a message of a group's topic that no run is writing. */
export function tellMessage(brain: Brain, groupId: string, message: Message): void {
  const { id: messageId, conversationId, runId, botId } = message
  brain.emit('chat.message', { groupId, conversationId, ...(botId && { botId }), runId, messageId, message })
  brain.emit('sidebar.changed', { conversationKey: `group:${groupId}` })
}
