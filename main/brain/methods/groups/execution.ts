/*
 * Reads and changes how a group executes its work, and reports what that used. Each call resolves
 * the group first, and a change is announced after it is stored.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { knownGroup } from '../../services/groups/knownGroup.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { store } = brain
  return {
    'groups.execution.get': ({ groupId }) => store.groupExecution.get(knownGroup(brain, groupId).id),
    'groups.execution.set': ({ groupId, expectedVersion, mode, limits }) => {
      // Fields left out of the request stay out of the patch; a falsy result means nothing was
      // changed and becomes the busy error.
      const settings = store.groupExecution.set(knownGroup(brain, groupId).id, expectedVersion, { ...(mode && { mode }), ...(limits && { limits }) })
      if (!settings) throw new RpcError(RpcErrorCodes.busy, 'execution_changed')
      brain.emit('groups.execution.changed', settings)
      return settings
    },
    'groups.execution.usage': ({ groupId, conversationId, cycleId = null }) => store.groupExecution.usage(knownGroup(brain, groupId).id, conversationId, cycleId),
  }
})
