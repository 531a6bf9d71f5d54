import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { services as todosOf } from '../../services/personalTodos/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const stored = brain.store.personalTodos
  return {
    'personalTodos.create': (request) => {
      const { todo } = todosOf(brain).create(request)
      if (!todo) throw new RpcError(RpcErrorCodes.invalidParams, 'personal_todo_gone')
      return todo
    },
    'personalTodos.update': (request) => todosOf(brain).update(request),
    'personalTodos.delete': ({ id, unchangedSince }) => {
      todosOf(brain).delete(id, unchangedSince)
      return null
    },
    'personalTodos.list': (query) => stored.list(query),
    'personalTodos.undatedCount': () => stored.undatedCount(),
    'personalTodos.counts': () => stored.counts(),
    'personalTodos.setStatus': ({ id, status, unchangedSince }) => todosOf(brain).setStatus(id, status, { unchangedSince }),
  }
})
