/*
 * Lists the connections page by page for a single Bot or group, with a switch on each row that
 * lets it in or shuts it out. A page load asks for the list first, then reads the details and
 * availability of each row. The switch sends the row's access with this target flipped, together
 * with the revision that was read, and the refresh of the page is handed to the action hook. Two
 * events raise a counter that goes into the page hook along with the loader.
 */
import { useCallback, useState } from 'react'

import { accessAllows, accessAllowsGroup, type ConnectorAccess } from '#contract/connectors/access.ts'
import type { ConnectionTarget } from '#contract/connectors/availability.ts'
import { hasText } from '#contract/text/dictionary.ts'

import { type BrainPeer, useRpcEvent } from '../base/rpc.ts'
import { useOpenConnection } from '../common/useOpenConnection.ts'
import { Button } from '../kit/Button.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../kit/settings/SettingsSection.tsx'
import { Switch } from '../kit/Switch.tsx'
import { useTexts } from '../kit/texts.ts'
import { everyone, flipAccess, isListed } from './access/access.ts'
import { ConnectorFeedback } from './basics/ConnectorFeedback.tsx'
import { ConnectorPagination } from './basics/ConnectorPagination.tsx'
import { useConnectorAction } from './basics/useConnectorAction.ts'
import { useConnectorPage } from './basics/useConnectorPage.ts'

/**
 * A row costs two further calls, so a full page of 20 takes 41 calls in total.
 */
const PAGE = 20

/** Which connections one Bot or group may use. What is open to everyone is narrowed where the connection is. */
export function TargetConnections({ target: { kind, id } }: { target: ConnectionTarget }) {
  const { t, language } = useTexts()
  const open = useOpenConnection()
  const [snapshot, setSnapshot] = useState(0)
  // The count is raised from the previous state, so two events before a render still add up to
  // two.
  const changed = (): void => setSnapshot((count) => count + 1)
  useRpcEvent('connectors.changed', changed)
  useRpcEvent('plugins.changed', changed)
  // Depends on the kind and id instead of the target object, so a parent that passes a fresh
  // object with the same values keeps the same loader.
  const load = useCallback(
    async (peer: BrainPeer, signal: AbortSignal, cursor: string | undefined) => {
      const { items, nextCursor } = await peer.call('connectors.list', { limit: PAGE, ...(cursor !== undefined && { cursor }) }, { signal })
      const rows = items.map(async ({ id: connection }) => {
        // Both reads run side by side. If one fails, its row fails and with it the whole page.
        const [{ connector, access }, availability] = await Promise.all([
          peer.call('connectors.get', { id: connection }, { signal }),
          peer.call('connections.availability', { target: { kind, id }, connection }, { signal }),
        ])
        return { connector, access, availability }
      })
      // The rows may finish in any order, but the result keeps the order of the list.
      return { items: await Promise.all(rows), nextCursor }
    },
    [kind, id],
  )
  const { value, error, loading, refresh, previous, next } = useConnectorPage(load, { snapshot, keepPlace: true })
  const action = useConnectorAction(refresh)
  const target = { kind, id }
  const isAllowed = (access: ConnectorAccess): boolean => (kind === 'bot' ? accessAllows(access, id) : accessAllowsGroup(access, id))
  const allow = (connectorId: string, expectedRevision: number, access: ConnectorAccess, allowed: boolean): void => {
    // flipAccess switches over instead of setting, so a request for what already holds has to stop
    // here. If the Bot is listed and `allowed` is true, flipping would take it out.
    if (allowed === isListed(access, target)) return
    // The empty list of Bots is enough because the switch is disabled for what is open to
    // everyone. With a list of names, flipAccess doesn't look at it.
    void action.run((peer, signal) => peer.call('connectors.update', { id: connectorId, expectedRevision, access: flipAccess(access, [], target) }, { signal }))
  }
  return (
    <SettingsSection title={t('connectors.target.title')} action={<Button variant="ghost" onClick={() => open(undefined)}>{t('connectors.target.all')}</Button>}>
      {value?.items.map(({ connector, access, availability }) => {
        // An empty translated name also falls back to the connector's own name.
        const name = availability.name[language] || connector.name
        const { reason } = availability
        const key = `connectors.reason.${reason === 'no_access' ? `no_access_${kind}` : reason}`
        const isOpen = everyone(access)
        const isReady = reason === 'available'
        // The parts that don't apply are false and get filtered out below. A connection that is
        // ready and has a list of names ends up with an empty note.
        const note = [!isReady && reason !== 'no_access' && hasText(key) && t(key, { name }), isOpen && t(`connectors.access.${access.mode}`)]
        return (
          <SettingsRow
            key={connector.id}
            icon="plug"
            tone={isReady ? 'blue' : reason === 'needs_auth' || reason === 'error' ? 'amber' : 'neutral'}
            label={name}
            note={note.filter(Boolean).join(' · ')}
          >
            <Button
              variant="ghost"
              aria-label={`${t(isOpen ? 'connectors.target.narrow' : 'connectors.target.open')} · ${name}`}
              onClick={() => open({ id: connector.id, connectorId: connector.id, ...(isOpen && { target, section: 'access' }) })}
            >
              {t(isOpen ? 'connectors.target.narrow' : 'connectors.target.open')}
            </Button>
            <Switch
              label={`${t(kind === 'bot' ? 'connectors.target.allowBot' : 'connectors.target.allowGroup')} · ${name}`}
              checked={isAllowed(access)}
              disabled={isOpen || action.disabled}
              onCheckedChange={(allowed) => allow(connector.id, connector.revision, access, allowed)}
            />
          </SettingsRow>
        )
      })}
      {value?.items.length === 0 && !error && <SettingsLine>{t('connectors.target.empty')}</SettingsLine>}
      <ConnectorFeedback loading={loading && !value} error={error ?? action.error} retry={refresh} />
      <ConnectorPagination previous={previous} next={next} disabled={loading || action.disabled} />
    </SettingsSection>
  )
}
