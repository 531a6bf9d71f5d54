/*
 * Sets up the one `Connectors` of a brain and ties it to two other services: the facts get a block
 * with the names of the connections a bot can use, and the diagnostics get a way to list
 * connections with their errors.
 */
import { MAX_DIAGNOSTIC_CONNECTIONS } from '#contract/runtime/diagnostics.ts'

import { defineService } from '../../brain.ts'
import { connections as words } from '../../words/connections.ts'
import { services as diagnosticsOf } from '../diagnostics/index.ts'
import { services as factsOf } from '../facts/index.ts'
import { usableConnections } from './availability.ts'
import { Connectors } from './connectors.ts'

export const services = defineService((brain) => {
  const connectors = new Connectors(brain)
  factsOf(brain).addBlock('connections', ({ request: { bot, cause } }) => {
    const usable = usableConnections(brain, connectors, bot.id, cause?.groupId ?? undefined)
    return words.usable(usable.map(({ name }) => name))
  })
  // Asks for one more than the maximum, so that a longer result shows that some were left out.
  diagnosticsOf(brain).connections = () => brain.store.connectors.list({ limit: MAX_DIAGNOSTIC_CONNECTIONS + 1 }).map((connector) => {
    const { id, kind, status, statusDetailCode } = connectors.shown(connector)
    return { id, type: kind, status, errorCode: statusDetailCode, errorAt: connector.settings.failedAt ?? null }
  })
  return connectors
})
