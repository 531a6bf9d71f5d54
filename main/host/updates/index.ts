/*
 * Hands the proxy URL for updates to the host, or null when none is given.
 */
import { answerHost } from '../host.ts'

export const methods = answerHost<'updates'>((host) => ({
  'host.updates.proxy': ({ url = null }) => {
    host.setUpdateProxy(url)
    return null
  },
}))
