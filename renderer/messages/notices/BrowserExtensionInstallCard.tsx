/*
 * Guides the person through installing the browser extension and watches for it to connect. The
 * phase drives both the card and the polling: opening the store moves 'ready' to 'waiting', where
 * the status is read every few seconds until it connects or the deadline passes. Pushed changes
 * from the peer feed the same state, so either source can bring success. The card stays hidden
 * without a status, without a store for the default browser, or once it is refused or not needed.
 */
import { useEffect, useState } from 'react'

import type { BrowserExtensionStatus } from '#contract/browser/extension.ts'

import { useRpc } from '../../base/rpc.ts'
import { Button } from '../../kit/Button.tsx'
import { IconTile } from '../../kit/IconTile.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './notices.module.css'

const NEVER_KEY = 'veskbot.browser-extension.never'
const POLL_MS = 3_000
const WAIT_MS = 120_000

/** Where each browser offers the extension: nowhere yet. Without a place there is nothing to install, and no card. */
const STORES: Readonly<Partial<Record<string, string>>> = {}

/**
 * 'closed' lasts only as long as the component is mounted; refusing for good is kept in
 * localStorage instead.
 */
type Phase = 'ready' | 'waiting' | 'success' | 'failed' | 'closed'

/** Helps to let Bots work in the person's own browser. */
export function BrowserExtensionInstallCard({ stores = STORES }: { stores?: typeof STORES }) {
  const t = useT()
  const { peer } = useRpc()
  const [status, setStatus] = useState<BrowserExtensionStatus>()
  const [phase, setPhase] = useState<Phase>('ready')
  const [deadline, setDeadline] = useState(0)
  const [isUnwanted, setUnwanted] = useState(() => localStorage.getItem(NEVER_KEY) === '1')
  // Also true while no status is known yet, as undefined is not 'bot'; the first read depends on
  // that.
  const isAsked = !isUnwanted && status?.preference !== 'bot' && (phase === 'ready' || phase === 'waiting')
  useEffect(() => {
    if (!peer || !isAsked) return undefined
    const reading = new AbortController()
    const { signal } = reading
    let timer: number | undefined
    const read = async (): Promise<void> => {
      // A failed read counts as no news: the last status stays, and while waiting the polling goes
      // on.
      const next = await peer.call('browserExtension.status', {}, { signal }).catch(() => undefined)
      if (signal.aborted) return
      if (next) setStatus(next)
      // In 'ready' a single read is enough. The change to 'waiting' runs the effect again and
      // starts the polling.
      if (phase !== 'waiting') return
      // The connection is checked before the deadline, so one found by the last read still counts.
      // The next read is set only after an answer, so reads do not overlap, and 120 seconds at 3
      // seconds apart make about 40 of them.
      if (next?.extension === 'connected') setPhase('success')
      else if (Date.now() >= deadline) setPhase('failed')
      else timer = window.setTimeout(() => void read(), POLL_MS)
    }
    void read()
    return () => {
      reading.abort()
      clearTimeout(timer)
    }
  }, [peer, isAsked, phase, deadline])
  // Subscribes once per peer. The phase is not a dependency, so the handler has to take the
  // current one from the updater of setPhase.
  useEffect(
    () =>
      peer?.on('browserExtension.changed', (next) => {
        setStatus(next)
        const isConnected = next.extension === 'connected'
        // A connection that comes late still turns 'failed' into 'success', and losing it after
        // success leads back to 'ready'. Other phases stay as they are, so a closed card does not
        // return.
        setPhase((now) => {
          if (isConnected) return now === 'waiting' || now === 'failed' ? 'success' : now
          return now === 'success' ? 'ready' : now
        })
      }),
    [peer],
  )

  const { id = 'other', name: browser = '' } = status?.defaultBrowser ?? {}
  const store = stores[id]
  // An extension that is already connected hides the card only in 'ready'; after waiting, the
  // success message still has to be seen.
  const isNeedless = phase === 'closed' || (phase === 'ready' && status?.extension === 'connected')
  if (!status || !store || isUnwanted || status.preference === 'bot' || isNeedless) return null
  const open = (): void => {
    window.open(store, '_blank', 'noopener,noreferrer')
    // Trying again moves the deadline. As the polling effect depends on it, a second press while
    // waiting starts a fresh round of 120 seconds.
    setDeadline(Date.now() + WAIT_MS)
    setPhase('waiting')
  }
  const refuse = (): void => {
    localStorage.setItem(NEVER_KEY, '1')
    setUnwanted(true)
  }
  const title = phase === 'success' || phase === 'failed' ? t(`browserExtension.install.${phase}`, { browser }) : t('browserExtension.install.title', { browser })
  return (
    <section aria-label={title} className={styles['card']}>
      <header><IconTile icon="globe" tone="teal" size="sm" /><strong>{title}</strong></header>
      {phase === 'ready' && (
        <>
          <p>{t('browserExtension.install.description')}</p>
          <ol>
            <li>{t('browserExtension.install.step.open', { browser })}</li>
            <li>{t(id === 'firefox' ? 'browserExtension.install.step.addFirefox' : 'browserExtension.install.step.add')}</li>
            <li>{t('browserExtension.install.step.connect')}</li>
          </ol>
        </>
      )}
      {phase === 'waiting' && <p role="status">{t('browserExtension.install.waiting', { browser })}</p>}
      {(phase === 'success' || phase === 'failed') && <p role="status">{t(`browserExtension.install.${phase}Note`)}</p>}
      {phase !== 'success' && (
        <footer>
          <Button variant={phase === 'waiting' ? 'secondary' : 'primary'} onClick={open}>{t(phase === 'ready' ? 'browserExtension.install.open' : 'browserExtension.install.again')}</Button>
          {phase !== 'waiting' && <Button variant="secondary" onClick={() => setPhase('closed')}>{t('browserExtension.install.useBot')}</Button>}
          <Button variant="ghost" onClick={refuse}>{t('browserExtension.install.never')}</Button>
        </footer>
      )}
    </section>
  )
}
