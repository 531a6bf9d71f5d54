/*
 * Opens a file for a Bot, within the folders that belong to it.
 */
import { join } from 'node:path'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { openOrReveal } from '../../engine/openOrReveal.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'files.open': async ({ botId, path }, { signal }) => {
    const { store, dataDir } = brain
    if (!store.bots.get(botId)) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
    // Working folders with a location set are left out; the others join the Bot's own folder as
    // allowed roots.
    const folders = store.workingFolders.list(botId).filter(({ location }) => location === undefined).map((folder) => folder.path)
    await openOrReveal(brain, path, [join(dataDir, 'bots', botId), ...folders], signal)
    return { ok: true }
  },
}))
