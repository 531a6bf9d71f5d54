/*
 * Tells below a message written during a reply whether it is still queued or how it ended up, and
 * lets the person act on that. A queued message can switch between reaching the Bot after the
 * current step and waiting for the end; an unsent one can be put back into the draft. The wait is
 * worded from the message's age and from what its run does now. Both actions need a target, which
 * says whether the group or the direct variant of a call or draft key is used.
 */
import { useState } from 'react'

import { type ChatAddition, chatAddition } from '#contract/chat/additions.ts'
import type { Message } from '#contract/chat/message.ts'
import type { Translator } from '#contract/text/translator.ts'

import type { RunActivity } from '../../activity/localActivity.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { type Readable, Store, useStore } from '../../base/stores/store.ts'
import { directDraftKey, groupDraftKey, useComposerDrafts } from '../../common/composerDrafts.ts'
import { useAction } from '../../common/useAction.ts'
import { useNow } from '../../common/useNow.ts'
import { useT } from '../../kit/texts.ts'
import styles from './AdditionStatus.module.css'

export interface AdditionStatusProps {
  message: Message
  /** Whom the message reaches; without it there is nothing to change. */
  target?: { botId: string } | { groupId: string } | undefined
  /** Knows what the Bot does at the moment. */
  live?: Readable<{ runActivity?: RunActivity | undefined }> | undefined
}

/**
 * Stands in when no live source is given, so that `useStore` can be called in every render, as
 * hooks require.
 */
const idle = new Store<{ runActivity?: RunActivity | undefined }>({})

/** Below a message that was written during a reply: whether the Bot has it, and what can still be changed about that. */
export function AdditionStatus(props: AdditionStatusProps) {
  const addition = chatAddition(props.message)
  return addition && <Status {...props} addition={addition} />
}

/**
 * Kept apart from `AdditionStatus` so that these hooks run only for messages that have an
 * addition.
 */
function Status({ message, target, live = idle, addition }: AdditionStatusProps & { addition: ChatAddition }) {
  const t = useT()
  const { peer } = useRpc()
  const drafts = useComposerDrafts()
  const { busy, error, run } = useAction()
  const [restored, setRestored] = useState(false)
  const { state, mode } = addition
  // The source may report another run than the one this message belongs to; that activity says
  // nothing about this wait and is dropped.
  const activity = useStore(live, ({ runActivity }) => (runActivity?.runId === message.runId ? runActivity : undefined))
  const isQueued = state === 'queued'
  const now = useNow(isQueued)
  const other = mode === 'steer' ? 'followUp' : 'steer'
  // Takes the target as an argument, so the callback holds one that is known to exist. If the call
  // fails, `error` replaces the button with the note that it is too late.
  const change = (to: NonNullable<typeof target>) => (): void => {
    const { id: requestId, conversationId } = message
    void run(() =>
      'groupId' in to
        ? requirePeer(peer).call('groups.appendMode', { ...to, conversationId, requestId, mode: other })
        : requirePeer(peer).call('chat.appendMode', { ...to, topicId: conversationId, requestId, mode: other }),
    )
  }
  const restore = (to: NonNullable<typeof target>) => (): void => {
    const { content, attachments = [], conversationId } = message
    // The key must be that of this conversation's composer, or the text would land in a draft that
    // the person doesn't see here.
    const key = 'groupId' in to ? groupDraftKey(to.groupId, conversationId) : directDraftKey(to.botId, conversationId)
    // Adds to what is there instead of replacing it: the draft "And" and the message "Make it
    // blue" become two lines, and the attachments go behind those already stored.
    drafts.write(key, ({ text: begun, stored }) => ({ text: begun ? `${begun}\n${content}` : content, stored: [...stored, ...attachments] }))
    // Takes the button away, as a second press would append the same text again.
    setRestored(true)
  }
  const text = isQueued ? waitingText(mode, now - Date.parse(message.createdAt), activity, t) : t(`chat.additionState.${state}`)
  return (
    // The seconds would be read out one by one.
    <p role={isQueued ? undefined : 'status'} className={styles['status']}>
      {text}
      {isQueued && target && !error && (
        <button type="button" disabled={busy} onClick={change(target)}>{t(mode === 'steer' ? 'chat.addition.switchToFollowUp' : 'chat.addition.switchToSteer')}</button>
      )}
      {isQueued && error && <span>{t('chat.addition.switchLate')}</span>}
      {state === 'unsent' && restored && <span>{t('chat.addition.restored')}</span>}
      {state === 'unsent' && !restored && target && <button type="button" onClick={restore(target)}>{t('chat.addition.restore')}</button>}
    </p>
  )
}

function waitingText(mode: ChatAddition['mode'], waitedMs: number, activity: RunActivity | undefined, t: Translator): string {
  // A clock that is behind the message's time would give a negative wait, so it stops at 0.
  // Rounding comes first: 59,600 ms become 60 seconds and read as 1 minute, and 75 seconds are
  // also 1 minute.
  const seconds = Math.max(0, Math.round(waitedMs / 1000))
  const waited = seconds < 60 ? t('chat.addition.waited', { seconds }) : t('chat.addition.waitedMinutes', { minutes: Math.floor(seconds / 60) })
  // A message that waits for the end needs no reason, so the activity isn't looked at.
  if (mode === 'followUp') return t('chat.addition.waitingOnly', { state: t('chat.additionState.queuedFollowUp'), waited })
  // A running tool is named as the reason, any other activity counts as the model, and none at all
  // as the step.
  const reason = t(activity?.phase === 'executing_tool' ? 'chat.addition.waitTool' : activity ? 'chat.addition.waitModel' : 'chat.addition.waitStep')
  return t('chat.addition.waitingFor', { state: t('chat.additionState.queued'), reason, waited })
}
