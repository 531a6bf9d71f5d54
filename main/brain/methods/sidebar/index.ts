/*
 * Serves the sidebar's entries and groups from the store. Each method that changes something
 * writes to the store first and then emits sidebar.changed, so that listeners who read again find
 * the new state. The event names the conversation if one entry was changed, and none if it was a
 * group.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { defineMethods } from '../handlers.ts'

const ok = { ok: true } as const

export const methods = defineMethods((brain) => {
  const { sidebar } = brain.store
  // Returns ok so that a handler can end with it. Those that have an entry or a group to give back
  // ignore that and return their own result.
  const changed = (conversationKey?: string) => {
    brain.emit('sidebar.changed', { conversationKey })
    return ok
  }
  return {
    'sidebar.list': ({ includeHidden, ...page }) => ({
      entries: sidebar.list(page, includeHidden),
      archivedCount: sidebar.archivedCount(),
      groups: sidebar.groups({ limit: 200 }),
    }),
    'sidebar.update': ({ conversationKey, ...change }) => {
      sidebar.update(conversationKey, change)
      return changed(conversationKey)
    },
    'sidebar.open': ({ conversationKey }) => {
      const entry = sidebar.open(conversationKey)
      changed(conversationKey)
      return entry
    },
    'sidebar.read': ({ conversationKey }) => {
      sidebar.read(conversationKey)
      return changed(conversationKey)
    },
    'sidebar.groups.list': () => sidebar.groups({ limit: 200 }),
    'sidebar.groups.create': ({ name }) => {
      const group = sidebar.createGroup(name)
      changed()
      return group
    },
    'sidebar.groups.update': ({ id, ...change }) => {
      // Thrown before the event, so an unknown group tells listeners nothing.
      if (!sidebar.updateGroup(id, change)) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_sidebar_group')
      return changed()
    },
    'sidebar.groups.remove': ({ id }) => {
      // The result isn't looked at: the event and the ok follow whenever this doesn't throw.
      sidebar.removeGroup(id)
      return changed()
    },
  }
})
