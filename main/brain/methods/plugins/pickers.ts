/*
 * Passes requests to pick a plugin import, a file or a folder on to the brain's host.
 */
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'plugins.pickImport': (kind) => brain.host.connectors.pick(kind),
  'plugins.pickSettingPath': async ({ kind }, { signal }) => ({ path: kind === 'file' ? await brain.host.pickFile(signal) : await brain.host.pickFolder(signal) }),
}))
