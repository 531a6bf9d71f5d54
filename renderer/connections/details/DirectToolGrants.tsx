/*
 * Lists the lasting grants for one connection, page by page, and lets each be revoked. A grant
 * names its holder only by id, so loading a page also looks up the name of each holder. After a
 * revocation, or an event about permissions or approvals, the list is read again.
 */
import { useCallback } from 'react'

import type { GrantListItem } from '#contract/approvals/methods.ts'

import { type BrainPeer, useRpcEvent } from '../../base/rpc.ts'
import { messageDateTime } from '../../common/timeLabels.ts'
import { Button } from '../../kit/Button.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { useTexts } from '../../kit/texts.ts'
import { ConnectorFeedback } from '../basics/ConnectorFeedback.tsx'
import { ConnectorPagination } from '../basics/ConnectorPagination.tsx'
import { useConnectorAction } from '../basics/useConnectorAction.ts'
import { useConnectorPage } from '../basics/useConnectorPage.ts'

/**
 * Serves as the limit of the request and as the test for a full page; the two must stay equal or
 * paging stops working.
 */
const PAGE = 20

/** What the person once allowed for good, to be taken back. */
export function DirectToolGrants({ id, toolLabel }: { id: string; toolLabel: (tool: string) => string }) {
  const { t, language } = useTexts()
  const load = useCallback(
    async (peer: BrainPeer, signal: AbortSignal, before: string | undefined) => {
      const grants = await peer.call('grants.list', { connectorId: id, limit: PAGE, ...(before !== undefined && { before }) }, { signal })
      // The names are fetched side by side, and Promise.all keeps the order of the grants.
      // holderOf turns an ordinary failure into undefined, so one unreadable holder does not cost
      // the whole page.
      const items = await Promise.all(grants.map(async (grant) => ({ grant, holder: await holderOf(peer, signal, grant) })))
      // The call returns a bare list, so the cursor is derived from it. Twenty grants are a full
      // page and the id of the last becomes the next before; seven grants are fewer than the
      // limit, so null ends the paging.
      return { items, nextCursor: grants.length === PAGE ? (grants.at(-1)?.id ?? null) : null }
    },
    [id],
  )
  const { value, error, loading, refresh, previous, next } = useConnectorPage(load, { keepPlace: true })
  // Gets refresh so that the list can be read again after a revocation; its error is shown when
  // the list itself has none.
  const action = useConnectorAction(refresh)
  useRpcEvent('permissions.changed', refresh)
  useRpcEvent('approval.resolved', refresh)
  const revoke = (grantId: string): void => void action.run((peer, signal) => peer.call('grants.revoke', { id: grantId }, { signal }))
  return (
    <SettingsSection title={t('connections.drawer.direct')}>
      {value?.items.map(({ grant: { id: grantId, scope, createdAt, groupId }, holder }) => (
        <SettingsRow
          key={grantId}
          icon="check"
          tone="green"
          label={scope.kind === 'connector_tool' ? toolLabel(scope.tool) : t('connectors.directAll')}
          note={`${holder ?? t(groupId ? 'connectors.unavailableGroup' : 'connectors.unavailableBot')} · ${messageDateTime(new Date(createdAt), language)}`}
        >
          <Button variant="ghost" disabled={action.disabled} onClick={() => revoke(grantId)}>{t('connectors.revokeDirect')}</Button>
        </SettingsRow>
      ))}
      {value?.items.length === 0 && !error && <SettingsLine>{t('connectors.noDirectGrants')}</SettingsLine>}
      <ConnectorFeedback loading={loading && !value} error={error ?? action.error} retry={refresh} />
      <ConnectorPagination previous={previous} next={next} disabled={loading} />
    </SettingsSection>
  )
}

/** Who holds it, if that can still be read. */
async function holderOf(peer: BrainPeer, signal: AbortSignal, { groupId, botId }: GrantListItem): Promise<string | undefined> {
  try {
    // The group is tested first, so a grant with a groupId is shown under the group. The row's
    // fallback text makes the same choice.
    if (groupId) return (await peer.call('groups.get', { groupId }, { signal })).name
    return (await peer.call('bots.profile', { botId }, { signal })).bot.name
  } catch (failure) {
    // An aborted load must fail as a whole. Returning undefined here would pass off a cancelled
    // lookup as a holder that is unavailable.
    if (signal.aborted) throw failure
    return undefined
  }
}
