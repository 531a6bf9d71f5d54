import { createContext } from 'react'

import { Store } from '../../base/stores/store.ts'

export interface TaskMessage {
  text: string
  /** Sent, but the task may not have it. Sent again under the same id, it arrives only once. */
  sent?: { id: string; state: 'unknown' | 'deferred' }
}

/** What the person writes to subtasks: kept until a task has it, whatever is shown meanwhile. */
export class TaskMessages extends Store<Readonly<Record<string, TaskMessage | undefined>>> {
  constructor() {
    super({})
  }

  write(taskId: string, text: string): void {
    if (!this.getSnapshot()[taskId]?.sent) this.patch({ [taskId]: text ? { text } : undefined })
  }

  /** What is to be sent now: the message that is still uncertain, else what was written. */
  begin(taskId: string): { id: string; text: string } | undefined {
    const message = this.getSnapshot()[taskId]
    if (!message?.text.trim()) return undefined
    const id = message.sent?.id ?? crypto.randomUUID()
    this.patch({ [taskId]: { text: message.text, sent: { id, state: 'unknown' } } })
    return { id, text: message.text }
  }

  /** The task did not take the message, or has it. */
  settle(taskId: string, id: string, isTaken: boolean): void {
    const message = this.getSnapshot()[taskId]
    if (message?.sent?.id === id) this.patch({ [taskId]: isTaken ? undefined : { ...message, sent: { id, state: 'deferred' } } })
  }
}

export const TaskMessagesContext = createContext(new TaskMessages())
