import type { ConnectorAccess } from '#contract/connectors/access.ts'
import type { ConnectionTarget } from '#contract/connectors/availability.ts'
import type { Connector } from '#contract/connectors/connector.ts'
import type { PluginSummary } from '#contract/plugins/installation.ts'

import type { BrainPeer } from '../../base/rpc.ts'
import { everyone, flipAccess, isListed, MAX_TARGETS } from './access.ts'

const PAGE = 50
const MOST_PAGES = 11

export interface AccessToggle {
  summary: Pick<PluginSummary, 'access' | 'originTool'>
  /** All of the installation. */
  connectors: readonly Connector[]
  /** Whom "everyone" stands for. */
  botIds: readonly string[]
  target: ConnectionTarget
  started?: (operationId: string, installationId: string, connectorId: string) => void
}

/** Switches one Bot or group over for an installation. What was brought over starts once somebody may use it. */
export async function toggleConnectionAccess(peer: BrainPeer, signal: AbortSignal, { summary, connectors, botIds, target, started }: AccessToggle): Promise<void> {
  const [first] = connectors
  if (!first) return
  const { access, originTool } = summary
  const saved = await peer.call('connectors.update', { id: first.id, expectedRevision: first.revision, access: flipAccess(access, botIds, target) }, { signal })
  const isFirstGrant = originTool !== undefined && !everyone(access) && !isListed(access, target) && access.bots.length + access.groups.length === 0
  if (!isFirstGrant) return
  for (const { id, revision, enabled, status, pluginInstallationId } of connectors) {
    if (enabled || status !== 'disabled') continue
    // The access belongs to all of them, so each has a new revision.
    const expectedRevision = id === saved.id ? saved.revision : revision + 1
    const { operationId } = await peer.call('connectors.setEnabled', { id, expectedRevision, enabled: true }, { signal })
    started?.(operationId, pluginInstallationId, id)
  }
}

/** The access that is left when one target is switched over in what is open to everyone. */
export async function flipEveryone(peer: BrainPeer, signal: AbortSignal, access: ConnectorAccess, target: ConnectionTarget): Promise<ConnectorAccess> {
  const ids = new Set<string>()
  let before: string | undefined
  for (let page = 0; page < MOST_PAGES; page++) {
    const bots = await peer.call('bots.list', { ...(before !== undefined && { before }), limit: PAGE }, { signal })
    for (const { id, archivedAt } of bots) if (!archivedAt) ids.add(id)
    if (bots.length < PAGE) {
      const flipped = flipAccess(access, [...ids], target)
      if ((target.kind === 'bot' && !ids.has(target.id)) || flipped.bots.length > MAX_TARGETS) break
      return flipped
    }
    const last = bots.at(-1)?.id
    if (last === undefined || last === before) break
    before = last
  }
  throw new Error('connector_access_target_limit')
}
