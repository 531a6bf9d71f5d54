/*
 * Lists tokens, answers questions on availability and pages through the commands of the
 * connections a Bot or group can use.
 */
import { tokensOf } from '../../services/connectors/authorize.ts'
import { availabilityOf, commandsOf, usableConnections } from '../../services/connectors/availability.ts'
import { services as connectorsOf } from '../../services/connectors/index.ts'
import { defineMethods } from '../handlers.ts'

const PAGE = 100

export const methods = defineMethods((brain) => ({
  'connections.tokens': () => ({ items: tokensOf(brain, connectorsOf(brain)) }),
  'connections.availability': (question) => availabilityOf(brain, connectorsOf(brain), question),
  'connections.commands': ({ botId, groupId, cursor, limit = PAGE }) => {
    const all = commandsOf(usableConnections(brain, connectorsOf(brain), botId, groupId))
    // The cursor is the id of the last command sent, so the page starts one after it. An id no
    // longer in the list gives -1 + 1 = 0, which the next line turns into an empty last page
    // instead of starting over.
    const from = cursor === undefined ? 0 : all.findIndex(({ id }) => id === cursor) + 1
    const items = cursor !== undefined && from === 0 ? [] : all.slice(from, from + limit)
    return { items, nextCursor: from + limit < all.length ? (items.at(-1)?.id ?? null) : null }
  },
}))
