/*
 * Reads and changes the settings of an installed plugin by passing both requests to the plugin
 * service.
 */
import { services as pluginsOf } from '../../services/plugins/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'plugins.settings': ({ installationId }) => pluginsOf(brain).settings(installationId),
  'plugins.updateSettings': (change) => pluginsOf(brain).updateSettings(change),
}))
