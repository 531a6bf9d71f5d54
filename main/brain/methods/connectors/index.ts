/*
 * Lists connectors and their tools, shows one in detail and passes changes on to the connectors
 * service. Switching on or off, disconnecting and restarting answer with an operationId, which the
 * caller can then look up through connectors.operation. Reading pages goes straight to the store,
 * and the rows are shaped for showing before they leave.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { detailOf } from '../../services/connectors/detail.ts'
import { services as connectorsOf } from '../../services/connectors/index.ts'
import { shownTool } from '../../services/connectors/toolList.ts'
import { defineMethods } from '../handlers.ts'

const PAGE = 100
const TOOLS = 50

export const methods = defineMethods((brain) => {
  const connectors = connectorsOf(brain)
  return {
    'connectors.list': ({ cursor, limit = PAGE, ...filter }) => {
      // The caller sends just an id, but the store continues after a pair of name and id, so the
      // connector is read again for its name.
      const last = cursor === undefined ? undefined : brain.store.connectors.get(cursor)
      // With the connector of the cursor gone there is no place to go on from, so the list ends
      // here.
      if (cursor !== undefined && !last) return { items: [], nextCursor: null }
      const page = brain.store.connectors.list({ ...filter, limit, after: last && [last.name, last.id] })
      // A full page gets a cursor even if nothing follows, in which case the next page is empty
      // and ends the list.
      return { items: page.map((connector) => connectors.shown(connector)), nextCursor: page.length === limit ? (page.at(-1)?.id ?? null) : null }
    },
    'connectors.get': ({ id }) => detailOf(brain, connectors.get(id)),
    'connectors.tools': ({ id, cursor, limit = TOOLS }) => {
      const { connector: { catalogVersion } } = connectors.get(id)
      // Takes one to six digits: '50' gives 50, no cursor gives 0, while '-1', '5a' or seven
      // digits give NaN and are refused below.
      const offset = Number(/^\d{1,6}$/.exec(cursor ?? '0')?.[0] ?? Number.NaN)
      if (Number.isNaN(offset)) throw new RpcError(RpcErrorCodes.invalidParams, 'invalid_cursor')
      const page = brain.store.connectorTools.list(id, { offset, limit })
      // This cursor is an offset and not an id: offset 50 with a full page of 50 gives '100'.
      return { items: page.map((tool) => shownTool(tool, catalogVersion)), nextCursor: page.length === limit ? String(offset + limit) : null }
    },
    'connectors.update': (change) => connectors.update(change),
    'connectors.setEnabled': async ({ enabled, ...change }) => ({ operationId: await connectors.setEnabled(change, enabled) }),
    'connectors.disconnect': async (change) => ({ operationId: await connectors.setEnabled(change, false, 'disconnect') }),
    'connectors.restart': async (change) => ({ operationId: await connectors.restart(change) }),
    'connectors.operation': ({ operationId }) => {
      const operation = connectors.operations.get(operationId)
      // An id that operations does not know is an error, not an empty answer.
      if (!operation) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_operation')
      return operation
    },
    'connectors.diagnostics': ({ id }) => connectors.outside.diagnose(connectors.get(id)),
    'connectors.setOutsideSandbox': ({ enabled, ...change }) => connectors.setOutsideSandbox(change, enabled),
    'connectors.network.resolve': ({ id, host, action }) => {
      connectors.resolveSite(id, host, action)
      return { ok: true }
    },
  }
})
