import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { store } = brain
  const known = (groupId: string): string => {
    if (store.groups.get(groupId)) return groupId
    throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_group')
  }
  return {
    'groups.execution.get': ({ groupId }) => store.groupExecution.get(known(groupId)),
    'groups.execution.set': ({ groupId, expectedVersion, mode, limits }) => {
      const settings = store.groupExecution.set(known(groupId), expectedVersion, { ...(mode && { mode }), ...(limits && { limits }) })
      if (!settings) throw new RpcError(RpcErrorCodes.busy, 'execution_changed')
      brain.emit('groups.execution.changed', settings)
      return settings
    },
    'groups.execution.usage': ({ groupId, conversationId, cycleId = null }) => store.groupExecution.usage(known(groupId), conversationId, cycleId),
  }
})
