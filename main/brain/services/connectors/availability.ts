/*
 * Answers from the store what a Bot or a group can reach through connections, and gives the reason
 * when it can't. Calls to tools pass through here twice: first to find the usable connections,
 * then to turn a name into a reason. Nothing is changed or started; status and access come from
 * Connectors, so the answers hold only for the moment of asking.
 */
import type { ConnectionAvailability, ConnectionTarget } from '#contract/connectors/availability.ts'
import { accessAllows, accessAllowsGroup } from '#contract/connectors/access.ts'
import type { ConnectorCommand } from '#contract/connectors/commands.ts'
import type { StoredConnector } from '#store/connectors/connectorsRepo.ts'

import type { Brain } from '../../brain.ts'
import type { Connectors } from './connectors.ts'

const MOST = 1000

/** What a Bot, or a group, can use right now. */
export const usableConnections = (brain: Brain, connectors: Connectors, botId: string, groupId?: string): StoredConnector[] =>
  brain.store.connectors.list({ limit: MOST }).filter(({ id, settings }) => {
    // A disabled connection drops out here, before its installation is looked up.
    const found = settings.enabled && connectors.find(id)
    return found && connectors.mayUse(found, botId, groupId)
  })

/** Whether a target can use the connection that somebody named by its id or name, and why not. */
export function availabilityOf(brain: Brain, connectors: Connectors, { target, connection, tool }: { target: ConnectionTarget; connection: string; tool?: string | undefined }): ConnectionAvailability {
  const wanted = connection.trim().toLowerCase()
  const named = brain.store.connectors.list({ limit: MOST }).filter(({ id, name, serverId }) => [id, name.toLowerCase(), serverId.toLowerCase()].includes(wanted))
  // Names may be shared, so an enabled match wins. Without one the first match still serves, to
  // say why it can't be used.
  const connector = named.find(({ settings }) => settings.enabled) ?? named[0]
  const found = connector && connectors.find(connector.id)
  if (!found || found.installation.status === 'removing') return { connection, name: { zh: connection, en: connection }, reason: 'not_connected' }
  const { id, name, settings } = found.connector
  const { access } = found.installation
  // Stays undefined for a tool that the store doesn't know, which then passes both tool checks
  // below.
  const known = tool === undefined ? undefined : brain.store.connectorTools.get(id, tool)
  const isOpen = target.kind === 'bot' ? accessAllows(access, target.id) : accessAllowsGroup(access, target.id)
  const { status } = connectors.shown(found.connector)
  // The first obstacle wins: a disabled connection without access for the Bot gives
  // 'no_access_bot', not 'disabled'.
  const reason = !isOpen ? `no_access_${target.kind}`
    : !settings.enabled ? 'disabled'
      : status === 'needs_auth' ? 'needs_auth'
        : status === 'error' || status === 'needs_setup' ? 'error'
          : known && !known.enabled ? 'tool_disabled'
            : known && !known.readOnly && settings.confirmationMode === 'read_only' ? 'read_only_mode' : 'available'
  return { connection, connectorId: id, name: { zh: name, en: name }, reason }
}

/** The connections that a Bot can be told to use after a slash. Each has a word of its own. */
export function commandsOf(connectors: readonly StoredConnector[]): ConnectorCommand[] {
  const taken = new Set<string>()
  return connectors.map(({ id, name, appId }) => {
    const word = name.trim().toLowerCase().replaceAll(/[^\p{L}\p{N}]+/gu, '-').replaceAll(/^-|-$/g, '') || 'mcp'
    let token = word
    // Two connections named "My Files" get 'my-files' and 'my-files-2'; a name without letters or
    // digits becomes 'mcp'.
    for (let count = 2; taken.has(token); count++) token = `${word}-${count}`
    taken.add(token)
    return { id, name, token, kind: appId ? 'app' : 'mcp' }
  })
}
