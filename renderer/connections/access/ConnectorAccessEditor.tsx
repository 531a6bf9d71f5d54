/*
 * Edits who may use a connection by merging a page of Bots and a page of groups with those that
 * are selected or asked for elsewhere. The editor keeps no access of its own: a press builds a
 * complete new access and hands it to the caller, or hands over a resolver when the Bots have to
 * be read first. The proposal further down wraps the editor around a draft in local state, so
 * changes stay there until the person confirms.
 */
import { useState } from 'react'

import type { ConnectorAccess } from '#contract/connectors/access.ts'
import type { ConnectionTarget } from '#contract/connectors/availability.ts'

import type { BrainPeer } from '../../base/rpc.ts'
import { useWorkspace } from '../../base/workspace.ts'
import { Button } from '../../kit/Button.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { useT } from '../../kit/texts.ts'
import { ConnectorFeedback } from '../basics/ConnectorFeedback.tsx'
import { ConnectorPagination } from '../basics/ConnectorPagination.tsx'
import { useConnectorPage } from '../basics/useConnectorPage.ts'
import { accessIsOn, everyone, flipAccess, isFull, isListed, withSelected } from './access.ts'
import { flipEveryone } from './changeAccess.ts'
import { WhoCanUse } from './WhoCanUse.tsx'

/**
 * Serves as the limit of a request and as the measure of a full page in nextOf, so both have to
 * use the same number.
 */
const PAGE = 50

/** Finds out what to save inside the caller's own action. */
export type AccessResolver = (peer: BrainPeer, signal: AbortSignal) => Promise<ConnectorAccess>

export interface ConnectorAccessEditorProps {
  access: ConnectorAccess
  disabled: boolean
  save: (access: ConnectorAccess) => void
  /** Without it, nothing can be open to everyone. */
  resolveAndSave?: (resolve: AccessResolver) => void
  requestedTarget?: ConnectionTarget | undefined
}

/** Who may use something, with as many Bots and groups as there are. */
export function ConnectorAccessEditor({ access, disabled, save, resolveAndSave, requestedTarget }: ConnectorAccessEditorProps) {
  const t = useT()
  const { bots: knownBots, groups: knownGroups } = useWorkspace(({ bots, groups }) => ({ bots, groups }))
  const botPage = useConnectorPage(readBots)
  const groupPage = useConnectorPage(readGroups)
  const isSelected = !everyone(access)
  // Names those who need a row even if the current page lacks them, with the requested one first.
  // The lists are left out when everyone has access. The set removes repeats: a requested "a" with
  // "a" and "b" listed gives "a", "b".
  const visible = (kind: ConnectionTarget['kind'], ids: readonly string[]): string[] => [
    ...new Set([...(requestedTarget?.kind === kind ? [requestedTarget.id] : []), ...(isSelected ? ids : [])]),
  ]
  const bots = withSelected(botPage.value?.items ?? [], knownBots, visible('bot', access.bots))
  const groups = withSelected(groupPage.value?.items ?? [], knownGroups, visible('group', access.groups))
  // Whoever isn't read yet is not missing.
  const unavailable = [
    ...(botPage.value ? bots.missing : []).map((id) => ({ kind: 'bot' as const, id, name: t('connectors.unknownBot') })),
    ...(groupPage.value ? groups.missing : []).map((id) => ({ kind: 'group' as const, id, name: t('connectors.unknownGroup') })),
  ]
  // A list of names can be flipped on the spot. What is open to everyone has to become a list of
  // the remaining Bots first, and for that flipEveryone reads them all. Without resolveAndSave a
  // press does nothing in that case.
  const toggle = (target: ConnectionTarget): void => {
    if (isSelected) save(flipAccess(access, [], target))
    else resolveAndSave?.((peer, signal) => flipEveryone(peer, signal, access, target))
  }
  // A full list stops additions but not removals: with 500 Bots listed, a listed one can still be
  // turned off. The switch for everyone saves empty lists both ways, so turning it off leaves
  // nobody selected.
  return (
    <WhoCanUse
      bots={bots.rows}
      groups={groups.rows}
      unavailable={unavailable}
      requestedTarget={requestedTarget}
      disabled={disabled}
      isOn={(target) => accessIsOn(access, target)}
      isDisabled={(target) => (target.kind === 'bot' ? botPage : groupPage).loading || (isFull(access, target.kind) && !isListed(access, target))}
      toggle={toggle}
      {...(access.mode === 'ask_first' && { note: t('connections.drawer.firstUse') })}
      all={resolveAndSave && { on: access.mode === 'all', disabled, toggle: (on) => save({ mode: on ? 'all' : 'selected', bots: [], groups: [] }) }}
    >
      {[botPage, groupPage].map((page, index) => <ConnectorFeedback key={index} error={page.error} retry={page.refresh} />)}
      {[botPage, groupPage].map((page, index) => <ConnectorPagination key={index} {...page} disabled={disabled || page.loading} />)}
    </WhoCanUse>
  )
}

/**
 * `before` is the id of the last row of the previous page, and the first page leaves the key out.
 */
async function readBots(peer: BrainPeer, signal: AbortSignal, before: string | undefined) {
  const items = await peer.call('bots.list', { ...(before !== undefined && { before }), limit: PAGE }, { signal })
  return { items, nextCursor: nextOf(items) }
}

async function readGroups(peer: BrainPeer, signal: AbortSignal, before: string | undefined) {
  const items = await peer.call('groups.list', { ...(before !== undefined && { before }), limit: PAGE }, { signal })
  return { items, nextCursor: nextOf(items) }
}

/**
 * A short page is the last one: 49 rows give null, 50 give the id of the last row. With exactly 50
 * in total, one more page is offered, and it comes back empty.
 */
const nextOf = (items: readonly { readonly id: string }[]): string | null => (items.length === PAGE ? (items.at(-1)?.id ?? null) : null)

export interface ConnectionAccessProposalProps {
  access: ConnectorAccess
  target: ConnectionTarget
  disabled: boolean
  confirm: (access: ConnectorAccess) => void
}

/** Offers to let the Bot or group in for which the connection was opened. */
export function ConnectionAccessProposal({ access, target, disabled, confirm }: ConnectionAccessProposalProps) {
  const t = useT()
  // Worked out on the first render only, so an access or target that changes later doesn't reset
  // the draft.
  const [proposed, setProposed] = useState<ConnectorAccess>(() => {
    // The mode is set before the lists are touched, because flipAccess would drop the lists of an
    // access that is open to everyone. A target that is already listed is left alone, since a flip
    // would remove it.
    const listed = { ...access, mode: 'selected' as const }
    return isListed(listed, target) ? listed : flipAccess(listed, [], target)
  })
  return (
    <>
      <SettingsLine action={<Button disabled={disabled} onClick={() => confirm(proposed)}>{t('connectors.allowTarget')}</Button>}>{t('connectors.allowTargetNote')}</SettingsLine>
      <ConnectorAccessEditor access={proposed} disabled={disabled} save={setProposed} requestedTarget={target} />
    </>
  )
}
