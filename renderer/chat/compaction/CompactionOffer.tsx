/*
 * Shows why summing up is offered and runs it on request, either in place or into a new topic.
 * Success in place leaves a note that dismisses itself after a while, whereas a new topic is
 * opened at once. Cancelling asks the peer to stop, and the running call then ends through its own
 * answer.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'

import { RpcError } from '#contract/rpc/errors.ts'

import { useNavigation } from '../../base/navigation.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { CloseButton } from '../../kit/CloseButton.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './CompactionOffer.module.css'
import type { CompactionOffer as Offer } from './useCompaction.ts'

const DONE_MS = 5000

/** Says that a conversation has become long, and has it summed up: where it is, or at the beginning of a new topic. */
export function CompactionOffer({ offer: { botId, conversationId, reason, dismiss }, disabled }: { offer: Offer; disabled: boolean }) {
  const t = useT()
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const { busy, error, run } = useAction()
  // The id of the latest attempt, kept so that the cancel button can name it.
  const [requestId, setRequestId] = useState('')
  const [isDone, setDone] = useState(false)
  // A ref, because the failure callback belongs to the render in which the attempt began and would
  // not see a state changed later.
  const isCancelled = useRef(false)
  // As an effect event it calls the current dismiss without being a dependency. Otherwise a new
  // dismiss function in each render would start the 5000 ms over again.
  const leave = useEffectEvent(() => dismiss(true))
  useEffect(() => {
    if (!isDone) return
    const timer = setTimeout(leave, DONE_MS)
    return () => clearTimeout(timer)
  }, [isDone])

  const compact = async (fork: boolean): Promise<void> => {
    const request = { botId, conversationId, requestId: crypto.randomUUID() }
    setRequestId(request.requestId)
    isCancelled.current = false
    const made = await run(
      (signal) => {
        const current = requirePeer(peer)
        // Nobody waits for it any more.
        signal.addEventListener('abort', () => void current.call('chat.compact.cancel', request).catch(() => {}), { once: true })
        return current.call('chat.compact', { ...request, fork }, { signal })
      },
      (failure) => {
        // A failure that follows the person's own cancelling gets no error text.
        if (isCancelled.current) return undefined
        return failure instanceof RpcError && failure.message === 'session_unavailable' ? 'chat.compactNothing' : 'chat.compactFailed'
      },
    )
    // Without a result there is neither navigation nor a done note, and the buttons stay for
    // another attempt.
    if (!made) return
    if (fork) navigate({ name: 'chat', botId, topicId: made.conversationId })
    else setDone(true)
  }
  const cancel = (): void => {
    // Set before the call goes out, so that the failure it brings about is already recognised as
    // wanted. A failure of the cancel call itself is ignored.
    isCancelled.current = true
    peer?.call('chat.compact.cancel', { botId, conversationId, requestId }).catch(() => {})
  }
  return (
    <section aria-label={t('chat.compactMenu')} className={styles['offer']}>
      <p role={error ? 'alert' : 'status'}>{t(busy ? 'chat.compacting' : error ?? (isDone ? 'chat.compactDone' : `chat.contextHint.${reason}`))}</p>
      {busy && <Button variant="ghost" onClick={cancel}>{t('common.cancel')}</Button>}
      {!busy && !isDone && (
        <>
          <Button variant="secondary" disabled={disabled || !peer} onClick={() => void compact(false)}>{t('chat.compactNow')}</Button>
          <Button variant="secondary" disabled={disabled || !peer} onClick={() => void compact(true)}>{t('chat.compactNewTopic')}</Button>
        </>
      )}
      {!busy && <CloseButton label={t('chat.contextHintDismiss')} onClick={() => dismiss(isDone)} />}
    </section>
  )
}
