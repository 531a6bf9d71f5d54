/*
 * Reads a preview of what a retry would do, lets the person confirm it, and goes to the new topic
 * when the receipt says done. Each attempt has a request id. If its outcome is uncertain, the id
 * is kept and the button asks for the status instead of starting again; a definite failure brings
 * a new id, which also reads a new preview.
 */
import { useEffect, useState } from 'react'

import type { Message } from '#contract/chat/message.ts'
import type { RetryReceipt } from '#contract/chat/retry.ts'

import { useNavigation } from '../../base/navigation.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { isUncertain } from '../../common/isUncertain.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './TransferDialog.module.css'

export interface RetryDialogProps {
  botId: string
  /** One of the person's own. */
  message: Message
  close: () => void
}

interface Preview {
  hash: string
  restoreFiles: boolean
  fileCount: number
}

/** Begins the conversation anew from a message, in a topic of its own, and goes there. */
export function RetryDialog({ botId, message: { id: messageId, conversationId }, close }: RetryDialogProps) {
  const t = useT()
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const { busy, error, setError, run } = useAction()
  // Kept in state so that the effect sees one unchanging object. Built at every render, it would
  // abort and repeat the preview each time.
  const [source] = useState({ botId, conversationId, messageId })
  // Under one id it happens once, also when the answer was lost. What has failed for good is asked for anew.
  const [requestId, setRequestId] = useState(() => crypto.randomUUID())
  // Set when the outcome of a call is uncertain, and cleared by a new attempt.
  const [isSubmitted, setSubmitted] = useState(false)
  const [preview, setPreview] = useState<Preview | 'unavailable'>()
  useEffect(() => {
    const reading = new AbortController()
    const { signal } = reading
    // An aborted read also rejects, and must not mark the preview of the next attempt as
    // unavailable.
    peer?.call('chat.retryPreview', source, { signal }).then(setPreview, () => !signal.aborted && setPreview('unavailable'))
    return () => reading.abort()
  }, [peer, source, requestId])

  const isReady = preview !== undefined && preview !== 'unavailable'
  // Once submitted, the status can be asked for without a preview; beginning needs the hash from
  // one.
  const canSubmit = peer !== undefined && (isReady || isSubmitted)
  // A receipt in any other state, or done without a topic, changes nothing, and the dialog stays
  // open.
  const accept = ({ state, conversationId: topicId }: RetryReceipt): void => {
    if (state === 'done' && topicId !== undefined) {
      close()
      navigate({ name: 'chat', botId, topicId })
    } else if (state === 'failed') {
      beginAnew()
      setError('messages.retryFailed')
    }
  }
  // The three belong together: the old preview must not be confirmed under the new id, and the new
  // id makes the effect read another one.
  const beginAnew = (): void => {
    setSubmitted(false)
    setPreview(undefined)
    setRequestId(crypto.randomUUID())
  }
  const submit = async (): Promise<void> => {
    if (!canSubmit) return
    const request = { ...source, requestId }
    // The first call sends the hash of the preview that the person saw. After an uncertain failure
    // the same request id goes to the status call, so asking doesn't begin a second retry.
    const receipt = await run(
      (signal) =>
        isReady && !isSubmitted
          ? requirePeer(peer).call('chat.retryFromMessage', { ...request, hash: preview.hash, confirmed: true }, { signal })
          : requirePeer(peer).call('chat.retryStatus', request, { signal }),
      (failure) => {
        // If the answer is lost, the button becomes a status check under the same id. If the call
        // is clearly refused, everything is reset and the person can begin again.
        if (isUncertain(failure)) setSubmitted(true)
        else beginAnew()
        return isUncertain(failure) ? 'messages.retryUncertain' : 'messages.retryFailed'
      },
    )
    if (receipt) accept(receipt)
  }
  return (
    <Overlay
      title={t('messages.retryTitle')}
      icon="refresh"
      tone="violet"
      busy={busy}
      close={close}
      problem={error && t(error)}
      action={<Button loading={busy} disabled={!canSubmit} onClick={() => void submit()}>{t(isSubmitted ? 'messages.checkStatus' : 'messages.retryBegin')}</Button>}
    >
      <div className={styles['form']}>
        <p>{t('messages.retryHint')}</p>
        {preview === undefined && <p role="status">{t('common.loading')}</p>}
        {preview === 'unavailable' && <p role="alert">{t('messages.retryUnavailable')}</p>}
        {isReady && <p>{t(preview.restoreFiles ? 'messages.retryFiles' : 'messages.retryNoFiles', { count: preview.fileCount })}</p>}
        <p className={styles['note']}>{t('messages.retryExternal')}</p>
      </div>
    </Overlay>
  )
}
