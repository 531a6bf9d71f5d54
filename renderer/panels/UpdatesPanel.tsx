/*
 * Starts a check once the updater's condition is known, then shows the outcome from one of two
 * sources. Normally that is the updater's state, drawn by UpdateStatus; in fallback it is the
 * peer's answer, with a link to the download page. While the panel is open it holds back the
 * corner notice, which would say the same twice.
 */
import { useEffect, useEffectEvent } from 'react'

import { useRpc } from '../base/rpc.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { classes } from '../kit/classes.ts'
import { Logo } from '../kit/Logo.tsx'
import { useT } from '../kit/texts.ts'
import { appVersion } from './appVersion.ts'
import { openWebsite } from './openWebsite.ts'
import styles from './panels.module.css'
import { useUpdates } from './updates.ts'
import { UpdateStatus } from './UpdateStatus.tsx'

/**
 * Phases in which opening the panel must not start a check, as an update is already on its way.
 */
const underWay: ReadonlySet<string | undefined> = new Set(['downloading', 'downloaded', 'installing'])
/**
 * Phases in which the person may check again. Undefined is among them, for when no state has come.
 */
const checkable: ReadonlySet<string | undefined> = new Set([undefined, 'idle', 'current', 'available', 'error'])

/** Looks for a new version as it opens, and tells what there is. */
export function UpdatesPanel() {
  const t = useT()
  const { peer } = useRpc()
  const { state, bridgeFailed, fallback, isFallback, check, holdNotice } = useUpdates()
  const link = useAction()
  // holdNotice returns its own release, which React runs as the cleanup when the panel closes.
  useEffect(holdNotice, [holdNotice])

  // Waits for a first state or a failure; before that it is open whether check should ask the
  // updater or the peer.
  const isKnown = state !== undefined || bridgeFailed
  // Reads the latest state and check without making them dependencies. As dependencies they would
  // start another check at every change of state, and each check can itself change the state.
  const checkOnce = useEffectEvent(() => {
    if (!underWay.has(state?.phase)) void check()
  })
  useEffect(() => {
    if (isKnown) checkOnce()
  }, [isKnown])

  const { busy, failed, result } = fallback
  // Narrows the result, so that the url is read only from an answer that has an update.
  const found = result?.status === 'available' ? result : undefined
  return (
    <div className={classes(styles['panel'], styles['centered'])}>
      <header className={styles['head']}>
        <Logo size={64} />
      </header>
      {isFallback ? (
        <>
          <p role="status">
            {busy
              ? t('appMenu.checking')
              : failed
                ? t('appMenu.updateUnavailable')
                : result && t(`appMenu.update.${result.status}`, { version: result.version })}
          </p>
          {state?.reason === 'dev' && <p className={styles['note']}>{t('appMenu.update.reason.dev')}</p>}
          {link.error && <p role="alert" className={styles['failure']}>{t(link.error)}</p>}
        </>
      ) : state && <UpdateStatus state={state} place="panel" />}
      <div className={styles['note']}>
        <p>{t('appMenu.currentVersion', { version: state?.currentVersion ?? appVersion(result?.currentVersion ?? '') })}</p>
        <p>{t('appMenu.manualUpdates')}</p>
      </div>
      <div className={styles['actions']}>
        {isFallback && found && (
          <Button disabled={link.busy} onClick={() => void link.run(() => openWebsite(peer, found.url), () => 'workspace.failed')}>
            {t('appMenu.download')}
          </Button>
        )}
        <Button variant="secondary" disabled={isFallback ? busy : !checkable.has(state?.phase)} onClick={() => void check()}>
          {t('appMenu.update.recheck')}
        </Button>
      </div>
    </div>
  )
}
