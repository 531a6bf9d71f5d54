/*
 * Shows the product's version and its dependencies, both fetched from the peer by useAbout. Until
 * the data is there a loading text stands in for the version; a failure adds an alert with a retry
 * button. Retrying raises an attempt number, which makes the effect fetch again.
 */
import { useEffect, useState } from 'react'

import type { AppInfo } from '#contract/app/methods.ts'
import type { ThirdPartyDependency } from '#contract/app/profile.ts'

import { type BrainPeer, useRpc } from '../base/rpc.ts'
import { Button } from '../kit/Button.tsx'
import { Disclosure } from '../kit/Disclosure.tsx'
import { Logo } from '../kit/Logo.tsx'
import { useT } from '../kit/texts.ts'
import { appVersion } from './appVersion.ts'
import { Dependencies } from './Dependencies.tsx'
import styles from './panels.module.css'

/** Which program this is, and what it is made of. */
export function AboutPanel() {
  const t = useT()
  const { about, failed, retry } = useAbout()
  return (
    <div className={styles['panel']}>
      <header className={styles['head']}>
        <Logo size={76} />
        <h3 className={styles['product']}>{t('appMenu.productName')}</h3>
        <p className={styles['version']}>
          {about ? `v${appVersion(about.info.version)} · vesk ${about.info.veskVersion}` : t('common.loading')}
        </p>
      </header>
      {failed && (
        <div role="alert" className={styles['failure']}>
          {t('workspace.failed')}
          <Button variant="ghost" onClick={retry}>{t('common.retry')}</Button>
        </div>
      )}
      {about && (
        <Disclosure title={t('appMenu.dependencies', { count: about.dependencies.length })}>
          <Dependencies dependencies={about.dependencies} />
        </Disclosure>
      )}
    </div>
  )
}

/**
 * Set in one go from both answers, so neither part is there without the other.
 */
interface About {
  info: AppInfo
  dependencies: readonly ThirdPartyDependency[]
}

function useAbout(): { about: About | undefined; failed: boolean; retry: () => void } {
  const { peer } = useRpc()
  const [about, setAbout] = useState<About>()
  const [attempt, setAttempt] = useState(0)
  // Remembers which try failed instead of a plain flag. A new peer or a higher attempt no longer
  // matches it, so the alert goes away without a reset.
  const [failure, setFailure] = useState<{ peer: BrainPeer; attempt: number }>()
  useEffect(() => {
    if (!peer) return
    let current = true
    // Both calls run side by side, and one failure fails the pair.
    Promise.all([peer.call('app.getInfo'), peer.call('app.dependencies')]).then(
      ([info, dependencies]) => current && setAbout({ info, dependencies }),
      () => current && setFailure({ peer, attempt }),
    )
    return () => {
      // Drops an answer that comes after the panel has closed or the peer or attempt has changed.
      current = false
    }
  }, [peer, attempt])
  // A missing peer counts as failed at once, since the effect then asks nothing. When a peer
  // appears the effect runs without a retry.
  const failed = !peer || (failure?.peer === peer && failure.attempt === attempt)
  return { about, failed, retry: () => setAttempt(attempt + 1) }
}
