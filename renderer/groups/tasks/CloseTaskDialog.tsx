/*
 * Asks for a closing summary and resolves a group task as done or cancelled. When marking it done,
 * the dialog also offers the assignee's finished replies, one of which can serve as the result.
 * Confirming builds one request from the typed text and the choice, sends it, has the task read
 * again, and closes the dialog if the call went through.
 */
import { useState } from 'react'

import type { GroupTask } from '#contract/groups/task.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { actionError } from '../../common/actionError.ts'
import { isUncertain } from '../../common/isUncertain.ts'
import { messageClock } from '../../common/timeLabels.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { AppSelect } from '../../kit/combobox/AppSelect.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { useTexts } from '../../kit/texts.ts'
import { useReading } from '../useReading.ts'
import styles from './GroupTasks.module.css'

/**
 * Limits both what can be typed and how much of a chosen reply is sent as the summary.
 */
const MAX_SUMMARY = 16_000
/**
 * Characters of a reply that its entry in the select shows.
 */
const PREVIEW = 120

export interface CloseTaskDialogProps {
  task: GroupTask
  /** Whose task it is. */
  name: string
  status: 'done' | 'cancelled'
  close: () => void
  /** Reads the task again. */
  again: () => void
}

/** Ends a task by hand, with a word about it for the coordinator, or with one of the member's replies as its result. */
export function CloseTaskDialog({ task: { id: taskId, groupId, title, assigneeBotId }, name, status, close, again }: CloseTaskDialogProps) {
  const { t, language } = useTexts()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const isDone = status === 'done'
  // Set once, on mounting. A cancellation starts with a ready sentence, while a completion starts
  // empty and can't be confirmed until text is typed or a reply is chosen.
  const [summary, setSummary] = useState(() => (isDone ? '' : t('group.cancelledSummary', { title })))
  // The empty string is the value of the option for a new result, and it keeps `resultMessageId`
  // out of the request.
  const [chosen, setChosen] = useState('')
  const { data: replies = [] } = useReading(isDone ? taskId : undefined, async (brain, signal) => {
    const { messages } = await brain.call('groups.tasks.history', { groupId, taskId, limit: 50 }, { signal })
    // Keeps only the assignee's own finished replies with some text, in the reverse of the order
    // in which they came: a, b, c is offered as c, b, a.
    return messages.filter(({ botId, role, status: ending, content }) => botId === assigneeBotId && role === 'assistant' && ending === 'done' && content.trim() !== '').toReversed()
  })
  const end = async (): Promise<void> => {
    // Typed text wins over the chosen reply, which is still sent as the result's id. With nothing
    // typed, a reply of 20,000 characters is cut to 16,000; if the chosen id is no longer among
    // the replies, the general sentence stands in.
    const request = {
      groupId, taskId, status, confirmed: true as const,
      summary: summary.trim() || (replies.find(({ id }) => id === chosen)?.content.slice(0, MAX_SUMMARY) ?? t('group.completedSummary', { title })),
      ...(chosen && { resultMessageId: chosen }),
    }
    const ended = await run((signal) => requirePeer(peer).call('groups.tasks.resolve', request, { signal }), (failure) => (isUncertain(failure) ? 'group.resolveUncertain' : actionError(failure)))
    // Runs whatever `ended` is, since after an uncertain failure the task may have been resolved
    // all the same. The dialog stays open unless the call succeeded, so that the problem can be
    // read.
    again()
    if (ended) close()
  }
  return (
    <Overlay
      narrow
      title={t(isDone ? 'group.markDone' : 'group.cancelTask')}
      icon={isDone ? 'check' : 'close'}
      tone={isDone ? 'green' : 'red'}
      busy={busy}
      close={close}
      problem={error && t(error)}
      action={
        <Button danger={!isDone} loading={busy} disabled={!peer || (summary.trim() === '' && chosen === '')} onClick={() => void end()}>
          {t(isDone ? 'group.markDone' : 'group.cancelTask')}
        </Button>
      }
    >
      <div className={styles['form']}>
        <p>{t(isDone ? 'group.resolveDone' : 'group.resolveCancelled', { title })}</p>
        <TextArea
          label={t(isDone ? 'group.resultSummary' : 'group.cancelReason')}
          rows={3}
          maxLength={MAX_SUMMARY}
          disabled={busy}
          value={summary}
          onChange={({ target }) => setSummary(target.value)}
        />
        {replies.length > 0 && (
          <AppSelect
            label={t('group.existingReply', { name })}
            value={chosen}
            disabled={busy}
            options={[
              { value: '', label: t('group.newResult') },
              ...replies.map(({ id, content, createdAt }) => ({ value: id, label: `${messageClock(new Date(createdAt), language)} · ${content.slice(0, PREVIEW)}` })),
            ]}
            change={setChosen}
          />
        )}
      </div>
    </Overlay>
  )
}
