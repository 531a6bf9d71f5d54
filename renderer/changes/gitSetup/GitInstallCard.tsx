/*
 * Asks whether Git is there and draws a card from the answer, or nothing while that is unknown or
 * once Git is available. An effect asks by itself while the state is unknown or installing; the
 * buttons ask through a separate action that shows its errors. Both put their answer into the same
 * status, whose state starts or stops the asking and finally tells the parent.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import type { GitSetupStatus } from '#contract/changes/gitSetupMethods.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { IconTile } from '../../kit/IconTile.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './GitInstallCard.module.css'

const LIMIT_MS = 20_000
const POLL_MS = 3000

/** Where Git is missing: has the system install it, or says how the person can. */
export function GitInstallCard({ onInstalled }: { onInstalled: () => void }) {
  const t = useT()
  const { peer } = useRpc()
  const [status, setStatus] = useState<GitSetupStatus>()
  const { busy, error, run } = useAction()
  // Keeps the newest callback out of the effect's dependencies, so a parent that passes a new
  // function on each render isn't told again.
  const installed = useEffectEvent(onInstalled)
  const state = status?.state
  useEffect(() => {
    if (state === 'available') installed()
  }, [state])
  useEffect(() => {
    // Any settled state ends the asking. An install that begins changes the state to installing,
    // which starts it again.
    if (!peer || (state !== undefined && state !== 'installing')) return
    const request = new AbortController()
    const { signal } = request
    // A failed look is dropped without a word because the next tick asks again; an answer that
    // comes after the cleanup is ignored.
    const look = (): void => void peer.call('changes.gitStatus', {}, { signal, timeoutMs: LIMIT_MS }).then((found) => !signal.aborted && setStatus(found), () => {})
    // With installing the answer has only just come, so the first look waits for the timer.
    if (state === undefined) look()
    const timer = setInterval(look, POLL_MS)
    return () => {
      clearInterval(timer)
      request.abort()
    }
  }, [peer, state])
  const ask = async (method: 'changes.gitStatus' | 'changes.gitInstall'): Promise<void> => {
    const found = await run((signal) => requirePeer(peer).call(method, {}, { signal, timeoutMs: LIMIT_MS }))
    // Without an answer the last status stays, and the card with it.
    if (found) setStatus(found)
  }
  if (!status || state === 'available') return null
  const canInstall = (state === 'missing' || state === 'failed') && status.installer !== 'manual'
  return (
    <section aria-label={t('changes.git.title')} className={styles['card']}>
      <header><IconTile icon="branch" tone="violet" /><strong>{t('changes.git.title')}</strong></header>
      {state === 'installing' ? (
        <p role="status">{t(status.installer === 'xcode' ? 'changes.git.installingMac' : 'changes.git.installingPlain')}</p>
      ) : (
        <>
          <p>{t('changes.git.whyChanges')}</p>
          {state === 'failed' && <p role="alert">{status.reason ? t(`changes.git.reason.${status.reason}`) : t('changes.git.notInstalled')}</p>}
          {!canInstall && <p>{t(status.manualCommand ? 'changes.git.manualAuthorization' : 'changes.git.manualInstall')}</p>}
          {status.manualCommand && (!canInstall || state === 'failed') && <code>{status.manualCommand}</code>}
          {error && <p role="alert">{t(error)}</p>}
          <div>
            {canInstall && <Button loading={busy} onClick={() => void ask('changes.gitInstall')}>{t(state === 'failed' ? 'common.retry' : 'changes.git.install')}</Button>}
            <Button variant="secondary" disabled={busy} onClick={() => void ask('changes.gitStatus')}>{t('changes.git.recheck')}</Button>
          </div>
        </>
      )}
    </section>
  )
}
