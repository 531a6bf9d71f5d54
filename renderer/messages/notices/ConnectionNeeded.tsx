/*
 * Draws a card for a connection that can't be used, starting from the availability in the notice
 * and replacing it with one read over RPC. Events about connectors and plugins make it read again.
 * The reason in the latest answer picks a row of `steps`, which decides the button's wording and
 * where it leads.
 */
import { useEffect, useState } from 'react'

import type { ConnectionAvailability } from '#contract/connectors/availability.ts'
import type { ChatNotice } from '#contract/notices/notice.ts'

import { useRpc, useRpcEvent } from '../../base/rpc.ts'
import { useOpenConnection } from '../../common/useOpenConnection.ts'
import { Button } from '../../kit/Button.tsx'
import { IconTile } from '../../kit/IconTile.tsx'
import { useTexts } from '../../kit/texts.ts'
import styles from './notices.module.css'

/** What the person can do about a connection that a Bot may not or cannot use. */
const steps = {
  no_access_bot: { action: 'settings', section: 'access' },
  no_access_group: { action: 'settings', section: 'access' },
  not_connected: { action: 'connect', section: undefined },
  needs_auth: { action: 'reauthorize', section: undefined },
  error: { action: 'connect', section: undefined },
  disabled: { action: 'settings', section: 'advanced' },
  tool_disabled: { action: 'settings', section: 'advanced' },
  read_only_mode: { action: 'settings', section: 'advanced' },
} as const
/**
 * Looks at own keys only, so that an inherited name such as `toString` doesn't pass for a reason.
 */
const isReason = (reason: string): reason is keyof typeof steps => Object.hasOwn(steps, reason)

/** A Bot lacks a connection. The card goes once it has it. */
export function ConnectionNeeded({ notice }: { notice: Extract<ChatNotice, { kind: 'connection_needed' }> }) {
  const { t, language } = useTexts()
  const { peer } = useRpc()
  const openConnection = useOpenConnection()
  const [fresh, setFresh] = useState<ConnectionAvailability>()
  // The number itself is never shown. It stands in the effect's dependencies, so each event ends
  // the reading under way and starts another.
  const [changes, setChanges] = useState(0)
  const readAgain = (): void => setChanges((count) => count + 1)
  useRpcEvent('connectors.changed', readAgain)
  useRpcEvent('plugins.changed', readAgain)
  const { target, availability: told } = notice
  const connection = told.connectorId ?? told.connection
  useEffect(() => {
    // Without a peer, or for the connection `unknown`, nothing is asked, and the card rests on
    // what it already holds.
    if (!peer || connection === 'unknown') return undefined
    const reading = new AbortController()
    // Until it can be read, what the notice says holds.
    peer.call('connections.availability', { target, connection }, { signal: reading.signal }).then((read) => reading.signal.aborted || setFresh(read), () => {})
    // A reading that still resolves after this is dropped by the check of `aborted`, so an older
    // answer can't replace a newer one.
    return () => reading.abort()
  }, [peer, target, connection, changes])
  const { reason: code, name: names, connectorId } = fresh ?? told
  // `steps` has no row for plain `no_access`: a target of kind `group` makes it `no_access_group`,
  // while other codes stay as they are.
  const reason = code === 'no_access' ? `no_access_${target.kind}` : code
  // This is how the card goes: a fresh reading whose reason has no row in `steps` renders nothing.
  // The hooks stand above, since React needs them to run on each render.
  if (!isReason(reason)) return null
  const name = names[language]
  const { action, section } = steps[reason]
  return (
    <section aria-label={t(`connectors.reason.${reason}`, { name })} className={styles['card']}>
      <header>
        <IconTile icon="link" tone="green" size="sm" />
        <strong>{t(`connectors.reason.${reason}`, { name })}</strong>
      </header>
      <p>{t(`connectors.needed.do.${reason}`, { name })}</p>
      <footer><Button onClick={() => openConnection({ id: told.connection, connectorId, target, section })}>{t(`connectors.action.${action}`)}</Button></footer>
    </section>
  )
}
