/*
 * Pages through the recent uses of a connector and lists the destinations its data can go to.
 */
import { destinationsOf } from '../../services/connectors/destinations.ts'
import { services as connectorsOf } from '../../services/connectors/index.ts'
import { defineMethods } from '../handlers.ts'

const PAGE = 10

export const methods = defineMethods((brain) => ({
  'connectors.recentUse': ({ id, before, limit = PAGE }) => {
    const [at = '', useId = ''] = before?.split('~') ?? []
    // One row more than the page is read to learn whether others follow: with limit 10, eleven
    // rows give ten items and a cursor, ten rows give no cursor. The cursor joins time and id with
    // a tilde, as split above.
    const items = brain.store.connectionUses.list(id, { limit: limit + 1, before: before === undefined ? undefined : [at, useId] })
    const page = items.slice(0, limit)
    const last = page.at(-1)
    return { items: page, nextCursor: items.length > limit && last ? `${last.at}~${last.id}` : null }
  },
  'connectors.dataDestinations': ({ id }) => {
    const connectors = connectorsOf(brain)
    return { items: destinationsOf(brain, connectors, connectors.get(id)) }
  },
}))
