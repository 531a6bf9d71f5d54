/*
 * Asks the host for a folder and wraps its path, passing null on as null.
 */
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'connectors.pickWorkingDirectory': async (_, { signal }) => {
    const path = await brain.host.pickFolder(signal)
    return path === null ? null : { path }
  },
}))
