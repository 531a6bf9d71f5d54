/*
 * Reads what automatic approval would cover for a conversation, lays it out, and turns it on once
 * the person confirms. Confirming reads the scope a second time and goes on only if it still
 * matches what was shown; otherwise the new scope is displayed and has to be confirmed again. On
 * Windows without isolation, the consent worked out at the end of the file decides which texts
 * appear and whether a checkbox is needed. If the scope cannot be read, the button reads it again
 * instead of confirming.
 */
import { useEffect, useState } from 'react'

import type { ConversationYolo } from '#contract/conversations/yolo.ts'

import { hostPlatform } from '../../base/hostPlatform.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { isolationReasonText } from '../../common/isolationReasonText.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { Disclosure } from '../../kit/Disclosure.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './AutoApproveDialog.module.css'
import type { AutoApproval } from './useAutoApproval.ts'

export interface AutoApproveDialogProps {
  conversationId: string
  isGroup: boolean
  close: () => void
  /**
   * Comes from the owner; its answer decides whether the dialog closes.
   */
  enable: AutoApproval['set']
}

/** Says what automatic approval covers and what is still asked, before the person turns it on. */
export function AutoApproveDialog({ conversationId, isGroup, close, enable }: AutoApproveDialogProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, setError, run } = useAction()
  // Undefined while the first reading runs, 'unavailable' after it failed.
  const [scope, setScope] = useState<ConversationYolo | 'unavailable'>()
  const [isAcknowledged, setAcknowledged] = useState(false)
  // Holds a scope only if one was really read, so the confirm button and the list of points cannot
  // appear without it.
  const known = scope === 'unavailable' ? undefined : scope

  useEffect(() => {
    const reading = new AbortController()
    const { signal } = reading
    // A call aborted by the cleanup rejects too, and must not mark the scope as unavailable.
    peer?.call('conversations.yolo.get', { conversationId }, { signal }).then(setScope, () => !signal.aborted && setScope('unavailable'))
    return () => reading.abort()
  }, [peer, conversationId])

  const { isWindows, isConsented, needsConsent } = consentOf(known)
  // True when consent was given before or the box is ticked now, so ticking it changes the lists
  // below at once, before anything is sent.
  const runsDirectly = isConsented || (needsConsent && isAcknowledged)
  // Direct running has to be checked first: on Windows it goes with isolation that is not
  // available, which would otherwise choose the text for files only.
  const covered = runsDirectly ? 'yolo.filesAndCommands.windows' : known?.isolation.available ? 'yolo.filesAndCommands' : 'yolo.filesOnly'

  /** What is confirmed has to be what was read: the folder or the computer's protection may have changed meanwhile. */
  const confirm = async (signal: AbortSignal): Promise<void> => {
    const fresh = await requirePeer(peer).call('conversations.yolo.get', { conversationId }, { signal })
    // Put on screen before the comparison, so that after a change the person already sees the new
    // scope. The comparison still uses the one from the render in which they clicked.
    setScope(fresh)
    if (!known || !isSame(known, fresh)) {
      // An acknowledgement given for the old scope does not carry over to the new one.
      setAcknowledged(false)
      throw new ScopeChanged()
    }
    // The last argument is true only when consent is needed and was ticked here; where it had been
    // given earlier, false is passed.
    const { enabled } = await enable(true, signal, needsConsent && isAcknowledged)
    // If the answer says that it is not enabled, the dialog stays open.
    if (enabled) close()
  }
  const reread = (): void => {
    // Takes the earlier problem away before the new attempt. If that fails as well, the scope
    // keeps its value and the retry button remains.
    setError(undefined)
    void run(async (signal) => setScope(await requirePeer(peer).call('conversations.yolo.get', { conversationId }, { signal })), () => 'yolo.failed')
  }
  return (
    <Overlay
      title={t('yolo.confirmTitle')}
      icon="bolt"
      tone="orange"
      close={close}
      busy={busy}
      problem={error && t(error)}
      action={
        known ? (
          <Button loading={busy} onClick={() => void run(confirm, (failure) => (failure instanceof ScopeChanged ? 'yolo.scopeChanged' : 'yolo.failed'))}>
            {t('yolo.confirm')}
          </Button>
        ) : (
          <Button disabled={busy || scope === undefined} onClick={reread}>{t('common.retry')}</Button>
        )
      }
    >
      {scope === undefined && <p role="status">{t('common.loading')}</p>}
      {scope === 'unavailable' && <p role="alert">{t('yolo.scopeUnavailable')}</p>}
      {known && (
        <div className={styles['scope']}>
          <p>{t('yolo.confirmIntro')}</p>
          {isGroup && <p>{t('yolo.confirmGroup')}</p>}
          <Points tone="ok" title={t('yolo.skips')} text={`${t(covered)}\n${t('yolo.skipsList')}`} />
          <Points tone="danger" title={t('yolo.keeps')} text={t(runsDirectly ? 'yolo.keepsList.windows' : 'yolo.keepsList')} />
          {!known.isolation.available && !isWindows && (
            <p role="alert" className={styles['risk']}>{t('yolo.unisolated')} {isolationReasonText(known.isolation.reason, t)}</p>
          )}
          {isConsented && <p className={styles['risk']}>{t('yolo.windowsDisclosure')}</p>}
          {isWindows && !runsDirectly && <p>{t('yolo.windowsWithoutConsent')}</p>}
          {needsConsent && (
            <label className={styles['consent']}>
              <input type="checkbox" checked={isAcknowledged} disabled={busy} onChange={({ target }) => setAcknowledged(target.checked)} />
              <span>
                <strong>{t('yolo.windowsAcknowledge')}</strong> {t('yolo.windowsDisclosure')}
              </span>
            </label>
          )}
          <Disclosure title={t('yolo.detailsSummary')}>
            <p>{t('yolo.details')}</p>
            <p>{t('yolo.pending')}</p>
            <p>{t('yolo.privacy')}</p>
          </Disclosure>
        </div>
      )}
    </Overlay>
  )
}

/**
 * Takes one text with a point on each line and drops empty lines, so 'a\n\nb' gives two points.
 * The lines serve as keys and therefore have to differ from one another.
 */
function Points({ tone, title, text }: { tone: 'ok' | 'danger'; title: string; text: string }) {
  return (
    <section data-tone={tone} className={styles['points']}>
      <h3>{title}</h3>
      <ul>
        {text.split('\n').filter(Boolean).map((point) => (
          <li key={point}>
            <Icon name={tone === 'ok' ? 'check' : 'hand'} size={14} />
            {point}
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * A class of its own lets the confirm button tell a changed scope from a failed call and choose
 * the fitting text.
 */
class ScopeChanged extends Error {}

/** Commands run directly on Windows, which the person has to agree to, once for the computer and only at it. */
function consentOf(scope: ConversationYolo | undefined): Record<'isWindows' | 'isConsented' | 'needsConsent', boolean> {
  // Comparing with false also rules out a scope that has not been read, so all three answers are
  // false until then.
  const isWindows = scope?.isolation.available === false && scope.isolation.reason === 'windows_unisolated'
  // If windowsDirectRun is present it decides alone: with 'unavailable' there is no consent, even
  // if windowsYoloConsent is true. Only when it is missing does the older-style flag under
  // isolation count, and a missing flag means no.
  const isConsented = isWindows && (scope.windowsDirectRun ? scope.windowsDirectRun === 'consented' : (scope.isolation.windowsYoloConsent ?? false))
  // The checkbox is offered only where the interface itself runs on Windows. Seen from another
  // platform, an unisolated Windows computer without consent gets the explanation but no box.
  const canConsent = isWindows && hostPlatform() === 'win32' && scope.windowsDirectRun !== 'unavailable'
  return { isWindows, isConsented, needsConsent: canConsent && !isConsented }
}

/**
 * A difference in one of these three fields is enough: if the reason is no longer
 * 'windows_unisolated', for instance, confirming stops before anything is enabled.
 */
const isSame = (one: ConversationYolo, other: ConversationYolo): boolean =>
  one.isolation.available === other.isolation.available &&
  one.isolation.reason === other.isolation.reason &&
  one.windowsDirectRun === other.windowsDirectRun
