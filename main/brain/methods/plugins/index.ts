/*
 * Lists installed plugins page by page and passes changes, previews and imports on to the plugin
 * service.
 */
import { services as pluginsOf } from '../../services/plugins/index.ts'
import { defineMethods } from '../handlers.ts'

const PAGE = 100

export const methods = defineMethods((brain) => ({
  'plugins.list': ({ cursor, limit = PAGE, connectionsOnly }) => {
    const page = brain.store.installations.list({ before: cursor, limit })
    // The filter works on a page that is already cut, so fewer items than the limit, even none,
    // can come back while more pages follow.
    const items = connectionsOnly ? page.filter(({ package: { manifest } }) => manifest.servers.length > 0) : page
    // The cursor comes from the unfiltered page: with 100 read and 3 kept, it is the id of the
    // hundredth. A full last page leads to one more, empty page.
    return { items: items.map((installation) => pluginsOf(brain).shown(installation)), nextCursor: page.length === limit ? (page.at(-1)?.id ?? null) : null }
  },
  'plugins.available': ({ before, limit }) => {
    const page = brain.store.installations.list({ before, limit })
    return { items: page.map((installation) => pluginsOf(brain).summary(installation)), nextBefore: page.length === limit ? (page.at(-1)?.id ?? null) : null }
  },
  'plugins.setEnabled': (change) => pluginsOf(brain).setEnabled(change),
  'plugins.previewImport': ({ source }) => pluginsOf(brain).preview(source),
  'plugins.cancelPreview': (named) => {
    const { previews } = pluginsOf(brain)
    if ('previewId' in named) previews.cancel(named.previewId)
    else previews.release(named.selectionId)
    return { ok: true }
  },
  'plugins.import': (order) => pluginsOf(brain).import(order),
  'plugins.uninstall': (change) => ({ operationId: pluginsOf(brain).uninstall(change) }),
}))
