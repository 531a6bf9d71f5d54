/*
 * Draws an alert for an answer that failed or broke off: the reason in words, the provider's own
 * response folded away, and the buttons that may help. The run's `code` picks the reason and
 * decides whether a retry makes sense, while the `errorCode` stored on the message picks the
 * shortcuts to keys, models and folders. What the buttons do comes from the scene around the
 * message. When the conversation is read-only, the explanation stays and the whole row of buttons
 * goes.
 */
import { messageProviderFailure } from '#contract/chat/usage.ts'
import type { AgentErrorCode } from '#contract/runs/errorCode.ts'

import { useNavigation } from '../base/navigation.ts'
import { runErrorText } from '../common/failureText.ts'
import { Button } from '../kit/Button.tsx'
import { Disclosure } from '../kit/Disclosure.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import styles from './Failure.module.css'
import { ModelRecovery } from './recovery/ModelRecovery.tsx'
import { useMessageScene, useMessageState } from './scene.ts'
import type { ShownMessage } from './shownMessage.ts'

/**
 * Codes for which the button to check the key appears; they are compared with the message's
 * `errorCode`, not with `code`.
 */
const KEY_FAILURES: ReadonlySet<AgentErrorCode> = new Set(['auth_failed', 'claude_subscription_unsupported', 'subscription_unsupported'])

/** Why there is no answer, or only a part of one, and what can be done about it. */
export function Failure({ message, retry, code }: ShownMessage & { code: AgentErrorCode }) {
  const t = useT()
  const scene = useMessageScene()
  const { busy, readOnly } = useMessageState()
  const { openAudit } = useNavigation()
  const { errorCode } = message
  // Without a recorded provider failure the `{}` leaves both values undefined, where destructuring
  // undefined would throw.
  const { status, detail } = messageProviderFailure(message) ?? {}
  // Status 429 with the detail "Too many requests" becomes "HTTP 429 · Too many requests"; a
  // missing part takes its separator with it, and with neither the disclosure isn't drawn.
  const response = [status && `HTTP ${status}`, detail].filter(Boolean).join(' · ')
  // A retry that carries neither text nor attachments counts as none, so outside a group the
  // button stays visible but disabled, and a note says why. A picture without words is enough to
  // retry.
  const canRetry = retry !== undefined && (retry.text !== '' || retry.attachmentIds.length > 0)
  return (
    <div role="alert" className={styles['failure']}>
      <p className={styles['reason']}>
        <Icon name="warning" size={16} />
        <span>{runErrorText(code, t)}</span>
      </p>
      {response && <div className={styles['note']}><Disclosure title={t('chat.technicalDetails')}>{response}</Disclosure></div>}
      {!canRetry && !scene.groupId && code !== 'output_limit' && <p className={styles['note']}>{t('chat.retryNeedsHistory')}</p>}
      {!readOnly && (
        <div className={styles['actions']}>
          {/* A group's work is tried again where its tasks are. */}
          {code !== 'output_limit' && !scene.groupId && (
            <Button
              variant="secondary"
              disabled={busy || !canRetry}
              onClick={() => retry && scene.retry(retry.text, retry.attachmentIds)}
            >
              {t(errorCode === 'quota_exhausted' ? 'chat.retryAfterQuota' : 'common.retry')}
            </Button>
          )}
          <ModelRecovery message={message} code={code} />
          {errorCode && KEY_FAILURES.has(errorCode) && <Button variant="ghost" onClick={scene.openCredentials}>{t('chat.checkKey')}</Button>}
          {errorCode === 'no_model' && <Button variant="ghost" onClick={scene.openModels}>{t('chat.goToSettings')}</Button>}
          {errorCode === 'workplace_unavailable' && scene.openFolders && (
            <Button variant="ghost" onClick={scene.openFolders}>{t('chat.openWorkplace')}</Button>
          )}
          {code === 'permission_denied' && <Button variant="ghost" onClick={() => openAudit(message.botId ?? scene.botId, scene.groupId)}>{t('audit.title')}</Button>}
        </div>
      )}
    </div>
  )
}
