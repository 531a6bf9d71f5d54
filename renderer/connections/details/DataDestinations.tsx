/*
 * Lists the destinations that data reached through a connection, with the kinds of data and the
 * time of the last transfer. The list is read for the given id, again with a new snapshot, and
 * after events that can add to it.
 */
import { useCallback } from 'react'

import { type BrainPeer, useRpcEvent } from '../../base/rpc.ts'
import { messageDateTime } from '../../common/timeLabels.ts'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { useTexts } from '../../kit/texts.ts'
import { ConnectorFeedback } from '../basics/ConnectorFeedback.tsx'
import { useConnectorRead } from '../basics/useConnectorRead.ts'

/** Where data goes by way of a connection, and of which kind it is. */
export function DataDestinations({ id, snapshot }: { id: string; snapshot: number }) {
  const { t, language } = useTexts()
  // The loading feedback below needs both loading and a missing value, so a refresh leaves the
  // known rows in place instead of replacing them.
  const { value, error, loading, refresh } = useConnectorRead(
    useCallback((peer: BrainPeer, signal: AbortSignal) => peer.call('connectors.dataDestinations', { id }, { signal }), [id]),
    snapshot,
  )
  // Chats and drafts can change the destinations while the snapshot stays the same, hence the two
  // subscriptions.
  useRpcEvent('chat.done', refresh)
  useRpcEvent('drafts.changed', refresh)
  return (
    <SettingsSection title={t('connections.drawer.destinations')}>
      {value?.items.map(({ destination, categories, lastAt }) => {
        // Domains are told apart by their name, which is also their key; any other destination is
        // keyed by its kind and labelled as this computer.
        const isDomain = destination.kind === 'domain'
        // Without categories this is an empty string, which the filter in the note drops, so the
        // note then starts with the time.
        const kinds = categories.map((category) => t(`connectors.dataCategory.${category}`)).join(t('connectors.secrets.listSeparator'))
        const last = lastAt === null ? t('connectors.neverUsed') : t('connectors.lastUsed', { time: messageDateTime(new Date(lastAt), language) })
        return (
          <SettingsRow
            key={isDomain ? destination.domain : destination.kind}
            icon={isDomain ? 'globe' : 'laptop'}
            tone={isDomain ? 'blue' : 'green'}
            label={isDomain ? destination.domain : t('connectors.destination.this_computer')}
            note={[kinds, last].filter(Boolean).join(' · ')}
          />
        )
      })}
      {value?.items.length === 0 && !error && <SettingsLine>{t('connectors.noDestinations')}</SettingsLine>}
      <ConnectorFeedback loading={loading && !value} error={error} retry={refresh} />
    </SettingsSection>
  )
}
