import { RpcError } from '#contract/rpc/errors.ts'

import type { Logger } from '../log/logger.ts'

/** Opens a web address in the system's own application. What it was stays out of the log. */
export async function openExternalUrl(text: string, open: (url: string) => Promise<void>, logger: Logger): Promise<void> {
  try {
    const url = externalUrl(text)
    logger.info('audit host.openExternal requested')
    await open(url)
    logger.info('audit host.openExternal completed')
  } catch (error) {
    logger.warn('external link open failed or blocked')
    throw error instanceof RpcError ? error : new Error('External link unavailable', { cause: error })
  }
}

export function externalUrl(text: string): string {
  const url = new URL(text)
  if (url.protocol !== 'https:' && url.protocol !== 'http:') throw new Error('Unsupported external URL protocol')
  if (url.username || url.password) throw new Error('URL credentials are not allowed')
  return url.href
}
