import { setImmediate as nextTurn } from 'node:timers/promises'

import type { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Peer } from '#contract/rpc/peer.ts'
import { isNameOf } from '#contract/rpc/tables.ts'
import type { tablesOfMethods } from '#contract/tablesByName.generated.ts'
import { isDiskFull } from '#platform/base/systemError.ts'
import { InvalidArgumentError } from '#store/base/errors.ts'
import { BotNameTakenError } from '#store/bots/botName.ts'

import { logFault } from '../../log/fault.ts'
import type { Brain } from '../brain.ts'
import { methods as namespaces } from '../registry.generated.ts'
import type { Handlers, MethodName } from './handlers.ts'

/** Lets a peer answer every method whose namespace has a folder here. */
export function serveMethods(peer: Peer<Methods, Events>, brain: Brain): void {
  const serve = <Method extends MethodName>(method: Method, handlersOf: () => Handlers | Promise<Handlers>): void => {
    peer.handle(method, (params, context) => {
      const answer = (handlers: Handlers) => {
        context.signal.throwIfAborted()
        const handler = handlers[method]
        if (!handler) throw new RpcError(RpcErrorCodes.methodNotFound, 'method_not_found')
        return handler(params, context)
      }
      try {
        const handlers = handlersOf()
        const result = handlers instanceof Promise ? handlers.then(answer) : answer(handlers)
        return result instanceof Promise ? result.catch((error: unknown) => fail(method, error)) : result
      } catch (error) {
        return fail(method, error)
      }
    })
  }
  const fail = (method: MethodName, error: unknown): never => {
    const refusal = refusalOf(error)
    const event = { module: 'brain', event: 'method_failed', method }
    // What was refused for a good reason is nobody's fault; everything else is ours.
    if (refusal) brain.logger.info({ ...event, code: refusal.code })
    else logFault(brain, event, error)
    throw refusal ?? error
  }
  const made = new Map<string, Handlers | Promise<Handlers>>()
  const handlersOf = (namespace: keyof Namespaces): Handlers | Promise<Handlers> => {
    const known = made.get(namespace)
    if (known && !(known instanceof Promise)) return known
    // Whoever had to wait gets a turn alone, so that what one call reads is sent before the next one changes it.
    const turn = (known ?? load(namespace, brain)).then((handlers) => nextTurn(handlers))
    made.set(namespace, turn)
    const settle = (handlers?: Handlers): void => {
      if (made.get(namespace) !== turn) return
      if (handlers) made.set(namespace, handlers)
      else made.delete(namespace)
    }
    turn.then(settle, () => settle())
    return turn
  }
  for (const method of Object.keys(Methods)) {
    const [namespace = ''] = method.split('.', 1)
    if (isNameOf(Methods, method) && isNameOf(namespaces, namespace)) serve(method, () => handlersOf(namespace))
  }
}

/** Done when a method of the namespace is first asked for: what can't be loaded or made then fails alone, and is tried again. */
async function load(namespace: keyof Namespaces, brain: Brain): Promise<Handlers> {
  const files = await namespaces[namespace]()
  return Object.assign({}, ...files.map(({ methods }) => methods(brain)))
}

/** A failure that the caller may hear of. What the store refuses is the caller's fault, and its words tell why. */
function refusalOf(error: unknown): RpcError | undefined {
  if (error instanceof RpcError) return error
  // Whoever asked has gone away, or the program ends.
  if (error instanceof DOMException && error.name === 'AbortError') return new RpcError(RpcErrorCodes.closed, 'aborted')
  if (error instanceof BotNameTakenError) return new RpcError(RpcErrorCodes.botNameTaken, error.message)
  if (error instanceof InvalidArgumentError) return new RpcError(RpcErrorCodes.invalidParams, error.message)
  return isDiskFull(error) ? new RpcError(RpcErrorCodes.internal, 'disk_full') : undefined
}

type Tables = typeof tablesOfMethods
type Namespaces = typeof namespaces
type NamesOf<File> = File extends { methods: (brain: Brain) => infer Served } ? keyof Served : never
type ServedBy<Namespace extends keyof Namespaces> = NamesOf<Awaited<ReturnType<Namespaces[Namespace]>>[number]>
type Served = { [Namespace in keyof Namespaces]: ServedBy<Namespace> }[keyof Namespaces]
/** A method is looked for in the folder that its name begins with. */
type Misplaced = { [Namespace in keyof Namespaces]: Exclude<ServedBy<Namespace>, `${Namespace}.${string}`> }[keyof Namespaces]
type None<Methods extends never> = Methods

/** The contract may go ahead of the brain, but by whole tables. */
type Begun = { [Table in keyof Tables]: Extract<keyof Tables[Table], Served> extends never ? never : keyof Tables[Table] }[keyof Tables]

/** The type check stops here, and names the methods, when a table is served in part, a folder serves another namespace's, or the contract lacks one. */
export type EveryMethodIsServedOnce = [
  None<Exclude<Begun, Served>>,
  None<Misplaced>,
  None<Exclude<Served, MethodName>>,
]
