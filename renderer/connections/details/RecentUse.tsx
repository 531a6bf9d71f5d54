/*
 * Lists a connection's recent uses a page at a time, with the outcome of each and, where a run is
 * known, its receipt. The page hook fetches through the load function and supplies the value,
 * error and paging steps; three RPC events trigger its refresh. Each row keeps for itself whether
 * its receipt is open. The helpers at the end turn an outcome and its reason code into text,
 * falling back to the bare code where no text exists.
 */
import { useCallback, useState } from 'react'

import type { ConnectionUse } from '#contract/connectors/activity.ts'
import { hasText, type TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { type BrainPeer, useRpcEvent } from '../../base/rpc.ts'
import { failureReasonKey } from '../../common/failureText.ts'
import { messageDateTime } from '../../common/timeLabels.ts'
import { Button } from '../../kit/Button.tsx'
import { Chip } from '../../kit/Chip.tsx'
import type { IconName } from '../../kit/Icon.tsx'
import type { TileTone } from '../../kit/IconTile.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { useTexts } from '../../kit/texts.ts'
import { RunReceipt } from '../../messages/receipts/RunReceipt.tsx'
import { ConnectorFeedback } from '../basics/ConnectorFeedback.tsx'
import { ConnectorPagination } from '../basics/ConnectorPagination.tsx'
import { useConnectorPage } from '../basics/useConnectorPage.ts'
import styles from './details.module.css'

const PAGE = 10

/** Who used a connection for what, and how that went. */
export function RecentUse({ id, snapshot }: { id: string; snapshot: number }) {
  const { t } = useTexts()
  // Memoized so that its identity changes only with the connection id; a new function on each
  // render would look like a new source to the hook that receives it. The before cursor is left
  // out of the request entirely when there is none.
  const load = useCallback(
    (peer: BrainPeer, signal: AbortSignal, before: string | undefined) => peer.call('connectors.recentUse', { id, limit: PAGE, ...(before !== undefined && { before }) }, { signal }),
    [id],
  )
  const { value, error, loading, refresh, previous, next } = useConnectorPage(load, { snapshot })
  // A finished chat, a resolved approval or changed drafts can each alter this list, so all of
  // them reload it.
  useRpcEvent('chat.done', refresh)
  useRpcEvent('approval.resolved', refresh)
  useRpcEvent('drafts.changed', refresh)
  // The loading state shows only while there is no value, so a refresh leaves the present rows
  // standing. The empty note needs a loaded page with zero items and no error, which keeps a
  // failure from reading as no use.
  return (
    <SettingsSection title={t('connections.drawer.recent')}>
      {value?.items.map((use) => <UseRow key={use.id} use={use} />)}
      {value?.items.length === 0 && !error && <SettingsLine>{t('connectors.noRecentUse')}</SettingsLine>}
      <ConnectorFeedback loading={loading && !value} error={error} retry={refresh} />
      <ConnectorPagination previous={previous} next={next} disabled={loading} />
    </SettingsSection>
  )
}

/**
 * Names only the outcomes that need to stand out; UseRow gives the others a teal clock.
 */
const marks: Readonly<Partial<Record<ConnectionUse['outcome'], { icon: IconName; tone: TileTone }>>> = {
  failed: { icon: 'warning', tone: 'red' },
  denied: { icon: 'stop', tone: 'orange' },
}

function UseRow({ use }: { use: ConnectionUse }) {
  const { t, language } = useTexts()
  const [showsReceipt, setShowsReceipt] = useState(false)
  const { at, botName, groupId, groupName, runId, tool, kind, outcome } = use
  // The group id decides whose name is shown: null means a bot, anything else a group. A missing
  // name gets the matching unavailable text, so a group without a name is not shown under its bot.
  const who = groupId === null ? (botName ?? t('connectors.unavailableBot')) : (groupName ?? t('connectors.unavailableGroup'))
  const { icon, tone } = marks[outcome] ?? { icon: 'clock', tone: 'teal' }
  return (
    <>
      <SettingsRow
        icon={icon}
        tone={tone}
        label={`${tool ?? t('connectors.use.unknownTool')} · ${t(`connectors.use.${kind}`)}`}
        note={`${messageDateTime(new Date(at), language)} · ${who}`}
      >
        <Chip tone={outcome === 'failed' ? 'danger' : 'neutral'}>{resultText(use, t)}</Chip>
        {runId !== null && (
          <Button variant="ghost" aria-expanded={showsReceipt} onClick={() => setShowsReceipt(!showsReceipt)}>
            {t(showsReceipt ? 'connectors.use.hideReceipt' : 'connectors.use.receipt')}
          </Button>
        )}
      </SettingsRow>
      {showsReceipt && runId !== null && <div className={styles['receipt']}><RunReceipt runId={runId} /></div>}
    </>
  )
}

/**
 * Without a reason code the outcome stands alone. With one that has a text, both are joined by a
 * dot. For a code without text, 'denied' picks its own sentence and every other outcome the failed
 * one, each with the raw code filled in.
 */
function resultText({ outcome, reasonCode }: ConnectionUse, t: Translator): string {
  if (reasonCode === null) return t(`connectors.use.${outcome}`)
  const key = reasonKeyOfUse(reasonCode)
  return key ? `${t(`connectors.use.${outcome}`)} · ${t(key)}` : t(outcome === 'denied' ? 'connectors.use.deniedCode' : 'connectors.use.failedCode', { code: reasonCode })
}

/** The text of a reason, which most have under their own name elsewhere. */
function reasonKeyOfUse(code: string): TextKey | undefined {
  // The key is put together at run time, so it may not exist; hasText checks it and lets it pass
  // as a TextKey. Otherwise the general failure reasons are asked, which may also have none.
  const key = `connectors.useReason.${code}`
  return hasText(key) ? key : failureReasonKey(code)
}
