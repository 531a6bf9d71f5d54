/*
 * Lists the built-in apps and hands orders to connect one to the plugins service.
 */
import { apps } from '#builtin/apps/apps.ts'

import { connectApp } from '../../services/plugins/connectApp.ts'
import { services as pluginsOf } from '../../services/plugins/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'apps.list': () => ({
    items: apps.map((entry) => {
      // Takes the address out, so that the list goes to the client without it.
      const { url: _, ...app } = entry
      return { ...app, supported: true }
    }),
  }),
  'apps.connect': (order) => connectApp(brain, pluginsOf(brain), order),
}))
