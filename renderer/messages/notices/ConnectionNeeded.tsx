import { useEffect, useState } from 'react'

import type { ConnectionAvailability } from '#contract/connectors/availability.ts'
import type { ChatNotice } from '#contract/notices/notice.ts'

import { useNavigation } from '../../base/navigation.ts'
import { useRpc } from '../../base/rpc.ts'
import { Button } from '../../kit/Button.tsx'
import { IconTile } from '../../kit/IconTile.tsx'
import { useTexts } from '../../kit/texts.ts'
import styles from './notices.module.css'

/** What the person can do about a connection that a Bot may not or cannot use. */
const actions = {
  no_access_bot: 'settings',
  no_access_group: 'settings',
  not_connected: 'connect',
  needs_auth: 'reauthorize',
  error: 'connect',
  disabled: 'settings',
  tool_disabled: 'settings',
  read_only_mode: 'settings',
} as const
const isReason = (reason: string): reason is keyof typeof actions => Object.hasOwn(actions, reason)

/** A Bot lacks a connection. The card goes once it has it. */
export function ConnectionNeeded({ notice }: { notice: Extract<ChatNotice, { kind: 'connection_needed' }> }) {
  const { t, language } = useTexts()
  const { peer } = useRpc()
  const { openPage } = useNavigation()
  const [fresh, setFresh] = useState<ConnectionAvailability>()
  const { target, availability: told } = notice
  const connection = told.connectorId ?? told.connection
  useEffect(() => {
    if (!peer || connection === 'unknown') return undefined
    const reading = new AbortController()
    // Until it can be read, what the notice says holds.
    peer.call('connections.availability', { target, connection }, { signal: reading.signal }).then((read) => reading.signal.aborted || setFresh(read), () => {})
    return () => reading.abort()
  }, [peer, target, connection])
  const { reason: code, name: names } = fresh ?? told
  const reason = code === 'no_access' ? `no_access_${target.kind}` : code
  if (!isReason(reason)) return null
  const name = names[language]
  return (
    <section aria-label={t(`connectors.reason.${reason}`, { name })} className={styles['card']}>
      <header>
        <IconTile icon="link" tone="green" size="sm" />
        <strong>{t(`connectors.reason.${reason}`, { name })}</strong>
      </header>
      <p>{t(`connectors.needed.do.${reason}`, { name })}</p>
      <footer><Button onClick={() => openPage('connectors')}>{t(`connectors.action.${actions[reason]}`)}</Button></footer>
    </section>
  )
}
