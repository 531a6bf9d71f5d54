/*
 * Passes an update from source to updateFromSource, with the plugins service and not the
 * connectors one.
 */
import { services as pluginsOf } from '../../services/plugins/index.ts'
import { updateFromSource } from '../../services/plugins/updateFromSource.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'connectors.updateFromSource': (order) => updateFromSource(brain, pluginsOf(brain), order),
}))
