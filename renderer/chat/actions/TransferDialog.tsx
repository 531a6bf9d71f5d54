/*
 * Lets the person choose a Bot or a group, add a note and a summary, and sends the given messages
 * there. On opening it asks the peer for a selection of those messages; the hash in that answer
 * goes back with the transfer, so sending stays blocked until it has come. The source is fixed
 * when the dialog mounts and is shared by the reading, the summary and the transfer. Once the
 * transfer reports that it is done, the owner is told first and the view then moves to the
 * destination's chat.
 */
import { useEffect, useState } from 'react'

import type { MessageForward } from '#contract/chat/forward.ts'
import type { Message } from '#contract/chat/message.ts'

import { useNavigation } from '../../base/navigation.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useWorkspace } from '../../base/workspace.ts'
import { isUncertain } from '../../common/isUncertain.ts'
import { useAction } from '../../common/useAction.ts'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { Button } from '../../kit/Button.tsx'
import { AppSelect } from '../../kit/combobox/AppSelect.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { GroupAvatar } from '../../kit/GroupAvatar.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { useT } from '../../kit/texts.ts'
import { Handoff, type HandoffSummary } from './Handoff.tsx'
import styles from './TransferDialog.module.css'

export interface TransferDialogProps {
  /** Of one conversation, in their order. */
  messages: readonly Message[]
  close: () => void
  /** They have arrived. */
  onDone: () => void
}

const MAX_NOTE = 4000

/**
 * The peer's answer about the source. The hash is handed back with the transfer, while the other
 * fields only feed the preview.
 */
interface Frozen {
  hash: string
  count: number
  attachmentCount: number
  previewForward: MessageForward
}

/** Hands messages on to another Bot or to a group, and goes there. */
export function TransferDialog({ messages, close, onDone }: TransferDialogProps) {
  const t = useT()
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const bots = useWorkspace((workspace) => workspace.bots.filter(({ archivedAt }) => !archivedAt))
  const groups = useWorkspace((workspace) => workspace.groups.filter(({ archivedAt }) => !archivedAt))
  const { busy, error, run } = useAction()
  // Under one id the messages go out once, also when the first answer was lost.
  const [requestId] = useState(() => crypto.randomUUID())
  // Kept in state so that the object stays the same one between renders: the effect below depends
  // on it and would read again after each render if it were built inline. Messages passed in later
  // do not change what is sent.
  const [source] = useState(() => ({ conversationId: messages[0]?.conversationId ?? '', messageIds: messages.map(({ id }) => id) }))
  // Undefined while the reading is under way, 'unreadable' once it failed, otherwise the answer
  // itself. The button, the summary and the notices all tell these three apart.
  const [selection, setSelection] = useState<Frozen | 'unreadable'>()
  const [targetId, setTargetId] = useState('')
  const [note, setNote] = useState('')
  const [summary, setSummary] = useState<HandoffSummary>()

  useEffect(() => {
    const reading = new AbortController()
    const { signal } = reading
    // Cleanup aborts the call, which then rejects as well; checking the signal keeps that from
    // being shown as a failed reading. Without a peer nothing is asked and the state stays at
    // loading.
    peer?.call('messages.selection', source, { signal }).then(setSelection, () => !signal.aborted && setSelection('unreadable'))
    return () => reading.abort()
  }, [peer, source])

  const send = async (): Promise<void> => {
    // The button is disabled in the same cases; the check also narrows the type, so that the hash
    // can be read below.
    if (!selection || selection === 'unreadable') return
    const words = note.trim()
    // Bots and groups share one select, which yields a bare id. An id found among the groups makes
    // a group destination, and one that is not found there is taken for a Bot's.
    const group = groups.find(({ id }) => id === targetId)
    const destination = group ? { kind: 'group' as const, groupId: group.id, topicId: group.conversationId } : { kind: 'bot' as const, botId: targetId }
    // Optional parts are spread in only when they hold something: a note of three spaces trims to
    // an empty string, and the request then has no note field at all.
    const receipt = await run(
      (signal) =>
        requirePeer(peer).call(
          'messages.transfer',
          { ...source, requestId, selectionHash: selection.hash, destination, ...(words && { note: words }), ...(summary && { handoffSummary: summary.text }) },
          { signal },
        ),
      (failure) => (isUncertain(failure) ? 'messages.uncertain' : 'messages.operationFailed'),
    )
    // No receipt, or one in another state such as 'pending', leaves the dialog open, without
    // telling the owner or navigating.
    if (receipt?.state !== 'done') return
    onDone()
    // A Bot's chat opens at the topic that the receipt names, if it names one; for a group its id
    // is enough.
    navigate(group ? { name: 'chat', groupId: group.id } : { name: 'chat', botId: targetId, ...(receipt.conversationId && { topicId: receipt.conversationId }) })
  }
  return (
    <Overlay
      title={t('messages.forwardTitle')}
      icon="send"
      tone="pink"
      busy={busy}
      close={close}
      problem={error && t(error)}
      action={<Button loading={busy} disabled={!targetId || !selection || selection === 'unreadable'} onClick={() => void send()}>{t('messages.send')}</Button>}
    >
      <div className={styles['form']}>
        <AppSelect
          label={t('messages.destination')}
          value={targetId}
          change={setTargetId}
          disabled={busy}
          options={[
            ...bots.map((bot) => ({
              value: bot.id, label: bot.name, leading: <BotAvatar bot={bot} size={24} label="" />, ...(groups.length > 0 && { group: t('messages.botDestinations') }),
            })),
            ...groups.map(({ id, name, members }) => ({
              value: id, label: name, group: t('messages.groupDestinations'),
              leading: <GroupAvatar size={24}>{members.map(({ botId }) => <BotAvatar key={botId} bot={bots.find((bot) => bot.id === botId)} label="" />)}</GroupAvatar>,
            })),
          ]}
        />
        <TextArea label={t('messages.note')} rows={3} maxLength={MAX_NOTE} value={note} disabled={busy} onChange={({ target }) => setNote(target.value)} />
        <Handoff source={source} summary={summary} disabled={busy || !selection || selection === 'unreadable'} change={setSummary} />
        {selection === undefined && <p role="status">{t('common.loading')}</p>}
        {selection === 'unreadable' && <p role="alert">{t('messages.selectionFailed')}</p>}
        {selection && selection !== 'unreadable' && <Preview selection={selection} />}
      </div>
    </Overlay>
  )
}

/**
 * Shows the frozen answer and not the messages passed to the dialog. The index is part of each key
 * because two messages may carry the same time.
 */
function Preview({ selection: { count, attachmentCount, previewForward } }: { selection: Frozen }) {
  const t = useT()
  return (
    <section className={styles['preview']}>
      <h3>{t('messages.preview', { count })}</h3>
      <ul>
        {previewForward.messages.map(({ at, role, sender, text }, index) => (
          <li key={`${index}:${at}`}>
            <strong>{role === 'user' ? t('chat.you') : sender}</strong> {text}
          </li>
        ))}
      </ul>
      {attachmentCount > 0 && <p>{t('messages.attachments', { count: attachmentCount })}</p>}
    </section>
  )
}
