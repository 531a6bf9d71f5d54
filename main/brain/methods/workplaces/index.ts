/*
 * Lets a person pick, list, reveal and forget the working folders of a Bot. Folders come from the
 * host's dialog and are registered before they get an id, and later calls name them by that id.
 * Calls that involve another computer end in runnerOffline.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { homeOf, registerFolder, workplaces } from '../../services/workplace/topicFolders.ts'
import { defineMethods } from '../handlers.ts'

/** No other computer can be paired yet. */
const runnerOffline = (): never => {
  throw new RpcError(RpcErrorCodes.unsupported, 'runner_offline')
}

export const methods = defineMethods((brain) => {
  const { store, host } = brain
  const requireBot = (botId: string): void => {
    if (!store.bots.get(botId)) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
  }
  // Built on the selection with which the Bot's next topic would begin, not on that of an existing
  // topic.
  const list = (botId: string) => {
    requireBot(botId)
    return workplaces(brain, botId, store.topicFolders.initial(botId))
  }
  return {
    'workplaces.reveal': async ({ botId, folderId }, { signal }) => {
      requireBot(botId)
      // 'home' is no registered folder, so its path comes from homeOf. An id that the store
      // doesn't return leaves path undefined and is refused.
      const path = folderId === 'home' ? await homeOf(brain, botId) : store.workingFolders.list(botId, [folderId]).find(({ id }) => id === folderId)?.path
      if (path === undefined) throw new RpcError(RpcErrorCodes.invalidParams, 'Unknown working folder')
      // The path is its own only allowed root, so the request covers nothing beyond this folder.
      await host.revealPath({ path, allowedRoots: [path] }, signal)
      return { ok: true }
    },
    'workplaces.list': ({ botId }) => list(botId),
    'workplaces.add': async ({ botId }, { signal }) => {
      const path = await host.pickFolder(signal)
      // null means that the dialog was closed without a choice; the list then comes back without a
      // new folder.
      if (path !== null) await registerFolder(brain, botId, path, 'user')
      return list(botId)
    },
    'workplaces.remove': ({ botId, folderId }) => {
      store.workingFolders.forget(botId, folderId)
      return list(botId)
    },
    'workplaces.setCurrent': ({ botId }) => list(botId),
    'workplaces.pick': async ({ botId, create, association = 'user', location }, { signal }) => {
      // Refused before the Bot is looked up and before a dialog opens.
      if (location !== undefined) return runnerOffline()
      requireBot(botId)
      const path = await host.pickFolder(signal, create === undefined ? undefined : { create })
      // A closed dialog gives a null folder and no error.
      return { folder: path === null ? null : await registerFolder(brain, botId, path, association) }
    },
    'workplaces.browse': runnerOffline,
    'workplaces.used': ({ botId }) => ({ folders: store.workingFolders.used(botId) }),
    'workplaces.forget': ({ botId, folderId }) => ({ ok: true, inUse: store.workingFolders.forget(botId, folderId) }),
  }
})
