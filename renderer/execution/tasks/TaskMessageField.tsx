/*
 * Lets the person write to a live subtask, and shows the unsent text once the task is no longer
 * live. The draft is kept in a shared store under the task's id, so it doesn't depend on this
 * component staying mounted. Typing goes through write; sending goes through begin, then the call,
 * then settle, which records whether the task got the message.
 */
import { type KeyboardEvent, use, useState } from 'react'

import type { TaskSummary } from '#contract/execution/task.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useStore } from '../../base/stores/store.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './TaskDetails.module.css'
import { TaskMessagesContext } from './taskMessages.ts'

const MAX_LENGTH = 8000
const LIMIT_MS = 10_000

/** A word to a subtask. What it did not get stays, also when it has ended. */
export function TaskMessageField({ task, isLive }: { task: TaskSummary; isLive: boolean }) {
  const t = useT()
  const { peer } = useRpc()
  const messages = use(TaskMessagesContext)
  // A task without an entry counts as an empty draft that was never sent.
  const { text = '', sent } = useStore(messages, (all) => all[task.id]) ?? {}
  const { busy, run } = useAction()
  const [isTaken, setTaken] = useState(false)
  // Has to stay below the hooks, which must run in the same order whether the task is live or not.
  // An empty draft renders nothing.
  if (!isLive) {
    return text && (
      <div className={styles['lost']}>
        <p>{t('execution.inputLost')}</p>
        <blockquote>{text}</blockquote>
      </div>
    )
  }

  // An earlier attempt doesn't block sending, so a message that is still marked as sent can be
  // tried again.
  const canSend = peer && !busy && task.status !== 'stopping' && text.trim() !== ''
  const send = async (): Promise<void> => {
    // If begin returns nothing, no call is made. Id and text are both taken from what it returns,
    // not from the field.
    const message = canSend && messages.begin(task.id)
    if (!message) return
    setTaken(false)
    const { botId, conversationId, id: taskId } = task
    await run(
      async () => {
        // It goes on when the pane is closed, and what came of it is kept.
        const params = { botId, conversationId, taskId, requestId: message.id, message: message.text }
        // If this throws, settle isn't reached and the message keeps its sent mark. The field then
        // stays read-only and the button offers to try again.
        const { delivery } = await requirePeer(peer).call('execution.tasks.message', params, { timeoutMs: LIMIT_MS })
        // Any other delivery is settled as not received, and no confirmation appears.
        const hasIt = delivery === 'queued' || delivery === 'delivered'
        messages.settle(taskId, message.id, hasIt)
        setTaken(hasIt)
      },
      () => undefined,
    )
  }
  const pressKey = (event: KeyboardEvent): void => {
    // Shift and Enter still makes a new line, and an Enter that only confirms a composed character
    // is left to the input method. Any other Enter is kept from adding a line, even when nothing
    // can be sent.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    void send()
  }
  return (
    <div className={styles['message']}>
      <TextArea
        label={t('execution.taskInput')}
        rows={3}
        maxLength={MAX_LENGTH}
        value={text}
        readOnly={sent !== undefined}
        onChange={({ target }) => {
          // The confirmation belongs to the message before, so it goes as soon as a new one is
          // typed.
          setTaken(false)
          messages.write(task.id, target.value)
        }}
        onKeyDown={pressKey}
      />
      <div className={styles['sending']}>
        <p role="status">
          {isTaken && t('agentWork.delivered')}
          {sent && !busy && t(sent.state === 'deferred' ? 'execution.inputDeferred' : 'execution.inputUncertain')}
        </p>
        <Button loading={busy} disabled={!canSend && !busy} onClick={() => void send()}>{t(sent && !busy ? 'execution.retryInput' : 'execution.append')}</Button>
      </div>
    </div>
  )
}
