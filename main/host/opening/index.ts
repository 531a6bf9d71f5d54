import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { untilAborted } from '#platform/base/wait.ts'

import { openExternalUrl } from '../../interface/externalUrl.ts'
import { answerHost } from '../host.ts'
import { allowedFile } from './allowedFile.ts'

const TIMEOUT_MS = 10_000

/** The interface opens things, so that they come to the front; what it may open is decided here. */
export const methods = answerHost<'opening'>(({ gui, shell, logger, closing }) => {
  /** Gives up after ten seconds, for example on a network folder that no longer answers. */
  const bounded = async (event: string, work: () => Promise<unknown>): Promise<null> => {
    closing.throwIfAborted()
    const timeout = AbortSignal.timeout(TIMEOUT_MS)
    try {
      await untilAborted(work(), AbortSignal.any([closing, timeout]))
    } catch (error) {
      throw timeout.aborted ? new RpcError(RpcErrorCodes.timeout, 'host_operation_cancelled') : error
    }
    logger.info({ module: 'host', event, audit: true })
    return null
  }

  return {
    'host.openPath': ({ path, allowedRoots }) =>
      bounded('path.opened', async () => {
        const file = await allowedFile(path, allowedRoots)
        closing.throwIfAborted()
        await gui('gui.openPath', { path: file })
      }),
    'host.revealPath': ({ path, allowedRoots }) =>
      bounded('path.revealed', async () => {
        const file = await allowedFile(path, allowedRoots, { folders: true })
        closing.throwIfAborted()
        await gui('gui.revealPath', { path: file })
      }),
    /** Without an interface the desktop does it. */
    'host.openExternal': async ({ url }) => {
      await openExternalUrl(url, async (address) => {
        try {
          await gui('gui.openExternal', { url: address })
        } catch (error) {
          if (!(error instanceof RpcError) || error.message !== 'gui_offline') throw error
          await shell.opener.openUrl(address)
        }
      }, logger)
      return null
    },
  }
})
