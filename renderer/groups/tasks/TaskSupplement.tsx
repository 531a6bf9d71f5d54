/*
 * Sends a message into the thread of a task with `chat.send`. The text lives in a composer draft
 * keyed by the thread, and `attempt` ties a text to its message id, so that sending it again after
 * a failure repeats the same request. Once there is a receipt, the attempt is dropped, the draft
 * emptied, and a line tells that it was sent, until the next change.
 */
import { type KeyboardEvent, useState } from 'react'

import type { GroupTask } from '#contract/groups/task.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useComposerDraft } from '../../common/composerDrafts.ts'
import { isUncertain } from '../../common/isUncertain.ts'
import { useAction } from '../../common/useAction.ts'
import details from '../../execution/tasks/TaskDetails.module.css'
import { Button } from '../../kit/Button.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { useT } from '../../kit/texts.ts'

const MAX_LENGTH = 8000
const LIMIT_MS = 35_000

/** A word to the member in the thread of its task. What wasn't sent is there again when the task is. */
export function TaskSupplement({ task: { groupId, threadConversationId: threadId }, name }: { task: GroupTask; name: string }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const [{ text }, change] = useComposerDraft(JSON.stringify(['groupTask', threadId]))
  const [isSent, setSent] = useState(false)
  /** The same message once more is not taken twice. */
  const [attempt, setAttempt] = useState<{ id: string; text: string }>()
  const send = async (): Promise<void> => {
    if (text.trim() === '') return
    // A text that timed out and is sent unchanged keeps its id; with one letter changed it is a
    // new message and gets a new id.
    const current = attempt?.text === text ? attempt : { id: crypto.randomUUID(), text }
    setAttempt(current)
    setSent(false)
    const receipt = await run(
      () => requirePeer(peer).call('chat.send', { groupId, threadId, topicId: threadId, text, clientMessageId: current.id }, { timeoutMs: LIMIT_MS }),
      (failure) => (isUncertain(failure) ? 'group.uncertain' : 'group.taskSupplementFailed'),
    )
    // Without a receipt, draft and attempt stay as they are, ready for another try.
    if (!receipt) return
    setAttempt(undefined)
    setSent(true)
    // What was typed meanwhile stays.
    change((draft) => (draft.text === text ? { text: '' } : {}))
  }
  const pressKey = (event: KeyboardEvent): void => {
    // Shift+Enter stays a line break, and an Enter that confirms a word in an input method must
    // not send it.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    void send()
  }
  return (
    <div className={details['message']}>
      <TextArea
        label={t('group.taskSupplement', { name })}
        rows={2}
        maxLength={MAX_LENGTH}
        value={text}
        onChange={({ target }) => {
          setSent(false)
          change({ text: target.value })
        }}
        onKeyDown={pressKey}
      />
      <div className={details['sending']}>
        <p role="status">{isSent && t('group.taskSupplementSent', { name })}</p>
        <Button loading={busy} disabled={!peer || text.trim() === ''} onClick={() => void send()}>{t('execution.append')}</Button>
      </div>
      {error && <p role="alert" className={details['error']}>{t(error)}</p>}
    </div>
  )
}
