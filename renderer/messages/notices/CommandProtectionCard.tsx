/*
 * Shows why commands cannot be isolated on this machine and helps to change that. A check runs on
 * mount, and the buttons ask for another check or for the missing dependency to be installed; each
 * answer replaces the status from which the whole card is derived. Until the first answer, the
 * reason passed in by the parent stands in. A command to run by hand is shown as long as
 * protection is not available.
 */
import { useEffect, useState } from 'react'

import type { Methods } from '#contract/methods.ts'
import type { Params, Result } from '#contract/rpc/tables.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { isolationReasonText } from '../../common/isolationReasonText.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { Disclosure } from '../../kit/Disclosure.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './notices.module.css'

type Protection = Result<typeof Methods, 'permissions.commandProtection'>
type Request = Params<typeof Methods, 'permissions.commandProtection'>

const CHECK_MS = 30_000
/** Loads the rules again that keep programs from a room of their own. */
const APPARMOR_COMMAND = 'sudo systemctl reload apparmor'

/** Helps to get what Linux needs to isolate commands. */
export function CommandProtectionCard({ reason, refreshed }: { reason: string; refreshed?: (status: Protection) => void }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, setError, run } = useAction()
  const [copied, setCopied] = useState<boolean>()
  const [status, setStatus] = useState<Protection>()
  // This check goes past run(), so the buttons do not show as busy during it. After an abort
  // neither result nor error is stored, since the peer has changed or the card is gone.
  useEffect(() => {
    const reading = new AbortController()
    peer?.call('permissions.commandProtection', { action: 'check' }, { signal: reading.signal, timeoutMs: CHECK_MS }).then(
      (checked) => reading.signal.aborted || setStatus(checked),
      () => reading.signal.aborted || setError('commandProtection.checkFailed'),
    )
    return () => reading.abort()
  }, [peer, setError])
  // Serves both buttons. A failure keeps the last status, and refreshed hears only of answers
  // asked for here, not of the check on mount.
  const ask = async (request: Request): Promise<void> => {
    setCopied(undefined)
    // Only a check gets the limit of 30 seconds; an installation may well take longer and goes
    // without this one.
    const options = request.action === 'check' ? { timeoutMs: CHECK_MS } : {}
    const answer = await run((signal) => requirePeer(peer).call('permissions.commandProtection', request, { signal, ...options }), () => 'commandProtection.checkFailed')
    if (!answer) return
    setStatus(answer)
    refreshed?.(answer)
  }

  // The newest reason wins over the one from the parent, which may be out of date after a check.
  const current = status?.reason ?? reason
  const isRestricted = current === 'linux_userns_restricted'
  const { available = false, dependency, canInstall = false, outcome } = status ?? {}
  // The AppArmor case has a fixed command of its own, which takes precedence over any
  // manualCommand in the status.
  const command = isRestricted ? APPARMOR_COMMAND : status?.manualCommand
  // True when the card cannot install by itself or its attempt was denied or failed; the manual
  // command is then unfolded. The value is also the key of the Disclosure, so that a change mounts
  // it anew and the open prop takes effect: a denied installation turns false into true and opens
  // it.
  const isUpToPerson = !canInstall || outcome === 'denied' || outcome === 'failed'
  return (
    <section aria-label={t('commandProtection.title')} className={styles['card']}>
      <header><strong>{t('commandProtection.title')}</strong></header>
      <p>{available ? t('commandProtection.ready') : isolationReasonText(current, t) || t('commandProtection.checkFailed')}</p>
      {dependency && <p>{t(canInstall ? 'commandProtection.installNote' : 'commandProtection.manualNote')}</p>}
      {outcome && <p role="status">{t(`commandProtection.outcome.${outcome}`)}</p>}
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
      {command && !available && (
        <Disclosure key={`${isUpToPerson}`} open={isUpToPerson} title={t('commandProtection.advanced')}>
          {isRestricted && <p>{t('commandProtection.apparmor')}</p>}
          <pre tabIndex={0}>{command}</pre>
          <button type="button" className={styles['link']} onClick={() => navigator.clipboard.writeText(command).then(() => setCopied(true), () => setCopied(false))}>
            {t('commandProtection.copy')}
          </button>
          {copied !== undefined && <span role="status"> {t(copied ? 'messages.copied' : 'messages.copyFailed')}</span>}
        </Disclosure>
      )}
      {!available && (
        <footer>
          {dependency && canInstall && outcome !== 'installed' && (
            <Button loading={busy} disabled={!peer} onClick={() => void ask({ action: 'install', dependency })}>{t('commandProtection.install', { dependency })}</Button>
          )}
          <Button variant="secondary" disabled={!peer || busy} onClick={() => void ask({ action: 'check' })}>{t('commandProtection.recheck')}</Button>
        </footer>
      )}
    </section>
  )
}
