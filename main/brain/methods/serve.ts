import type { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Peer } from '#contract/rpc/peer.ts'
import { isNameOf } from '#contract/rpc/tables.ts'
import type { tablesOfMethods } from '#contract/tables.generated.ts'
import { InvalidArgumentError } from '#store/base/errors.ts'
import { BotNameTakenError } from '#store/bots/botName.ts'

import type { Brain } from '../brain.ts'
import { methods as namespaces } from '../registry.generated.ts'
import type { Handlers, MethodName } from './handlers.ts'

/** Lets a peer answer every method of the contract. */
export function serveMethods(peer: Peer<Methods, Events>, brain: Brain): void {
  const serve = <Method extends MethodName>(method: Method, handlers: Handlers): void => {
    const handler = handlers[method]
    if (!handler) return
    peer.handle(method, (params, context) => {
      try {
        const result = handler(params, context)
        return result instanceof Promise ? result.catch(refuse) : result
      } catch (error) {
        return refuse(error)
      }
    })
  }
  for (const create of Object.values(namespaces)) {
    const handlers: Handlers = create(brain)
    for (const method of Object.keys(handlers)) if (isNameOf(Methods, method)) serve(method, handlers)
  }
}

/** What the store refuses is the caller's fault, and its words tell why. */
function refuse(error: unknown): never {
  if (error instanceof BotNameTakenError) throw new RpcError(RpcErrorCodes.botNameTaken, error.message)
  throw error instanceof InvalidArgumentError ? new RpcError(RpcErrorCodes.invalidParams, error.message) : error
}

type Tables = typeof tablesOfMethods
type Namespaces = typeof namespaces
type ServedBy<Namespace extends keyof Namespaces> = keyof ReturnType<Namespaces[Namespace]>
type ServedByOthers<Namespace extends keyof Namespaces> = { [Other in Exclude<keyof Namespaces, Namespace>]: ServedBy<Other> }[Exclude<keyof Namespaces, Namespace>]
type Served = { [Namespace in keyof Namespaces]: ServedBy<Namespace> }[keyof Namespaces]
type ServedTwice = { [Namespace in keyof Namespaces]: Extract<ServedBy<Namespace>, ServedByOthers<Namespace>> }[keyof Namespaces]
type None<Methods extends never> = Methods

/** The contract may go ahead of the brain, but by whole tables. */
type Begun = { [Table in keyof Tables]: Extract<keyof Tables[Table], Served> extends never ? never : keyof Tables[Table] }[keyof Tables]

/** The type check stops here, and names the methods, when a table is served in part, a method by two, or one that isn't in the contract. */
export type EveryMethodIsServedOnce = [
  None<Exclude<Begun, Served>>,
  None<ServedTwice>,
  None<Exclude<Served, MethodName>>,
]
