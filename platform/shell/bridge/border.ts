/** How a value crosses between two worlds of one document, which share no objects but hear each other's events. */
type Crossing =
  | { kind: 'value'; value: unknown }
  | { kind: 'function'; id: number }
  | { kind: 'promise'; id: number }
  | { kind: 'list'; items: Crossing[] }
  | { kind: 'record'; entries: [string, Crossing][] }

type Signal =
  | { kind: 'open' }
  | { kind: 'offer'; value: Crossing }
  | { kind: 'call'; id: number; args: Crossing[] }
  | { kind: 'return'; value: Crossing }
  | { kind: 'throw'; message: string }
  | { kind: 'settle'; id: number; ok: boolean; value: Crossing }

export interface BorderOptions {
  /** The event names on which this world and the other one listen. */
  here: string
  there: string
  /** Given to the other world, whichever of the two starts first. */
  offer?: unknown
  onOffer?: (value: unknown) => void
}

declare const window: EventTarget

/**
 * Lets each of two worlds call functions of the other, at once and with a result. Events reach both worlds in the same
 * turn and their details are cloned between them. Put into pages as its source text, it refers to nothing outside itself.
 */
export function openBorder({ here, there, offer, onOffer }: BorderOptions): void {
  const functions = new Map<number, (...args: unknown[]) => unknown>()
  const promises = new Map<number, PromiseWithResolvers<unknown>>()
  /** What calls under way were answered: one may lead to another before it returns. */
  const answers: Signal[] = []
  let next = 0

  const signal = (detail: Signal): boolean => window.dispatchEvent(new CustomEvent(there, { detail }))
  const message = (error: unknown): string => (error instanceof Error ? error.message : String(error))

  function pack(value: unknown): Crossing {
    if (typeof value === 'function') {
      functions.set(++next, (...args) => Reflect.apply(value, undefined, args))
      return { kind: 'function', id: next }
    }
    if (value instanceof Promise) {
      const id = ++next
      value.then(
        (result) => signal({ kind: 'settle', id, ok: true, value: pack(result) }),
        (error: unknown) => signal({ kind: 'settle', id, ok: false, value: pack(message(error)) }),
      )
      return { kind: 'promise', id }
    }
    if (Array.isArray(value)) return { kind: 'list', items: value.map(pack) }
    if (typeof value === 'object' && value && [Object.prototype, null].includes(Object.getPrototypeOf(value))) {
      return { kind: 'record', entries: Object.entries(value).map(([key, item]) => [key, pack(item)]) }
    }
    return { kind: 'value', value }
  }

  function unpack(crossing: Crossing): unknown {
    switch (crossing.kind) {
      case 'value':
        return crossing.value
      case 'list':
        return crossing.items.map(unpack)
      case 'record':
        return Object.fromEntries(crossing.entries.map(([key, item]) => [key, unpack(item)]))
      case 'function':
        return (...args: unknown[]) => call(crossing.id, args)
      case 'promise': {
        const promise = Promise.withResolvers<unknown>()
        promises.set(crossing.id, promise)
        return promise.promise
      }
    }
  }

  function call(id: number, args: unknown[]): unknown {
    const before = answers.length
    signal({ kind: 'call', id, args: args.map(pack) })
    const answer = answers.length > before ? answers.pop() : undefined
    if (answer?.kind === 'return') return unpack(answer.value)
    throw new Error(answer?.kind === 'throw' ? answer.message : 'The value can not be passed on')
  }

  function receive(detail: Signal): void {
    switch (detail.kind) {
      case 'open':
        if (offer !== undefined) signal({ kind: 'offer', value: pack(offer) })
        break
      case 'offer':
        onOffer?.(unpack(detail.value))
        break
      case 'call':
        try {
          signal({ kind: 'return', value: pack(functions.get(detail.id)?.(...detail.args.map(unpack))) })
        } catch (error) {
          signal({ kind: 'throw', message: message(error) })
        }
        break
      case 'settle': {
        const promise = promises.get(detail.id)
        promises.delete(detail.id)
        if (detail.ok) promise?.resolve(unpack(detail.value))
        else promise?.reject(new Error(String(unpack(detail.value))))
        break
      }
      default:
        answers.push(detail)
    }
  }

  window.addEventListener(here, (event) => {
    // What can't be cloned arrives as null.
    const detail = 'detail' in event ? (event.detail as Signal | null) : null
    if (detail) receive(detail)
  })
  signal({ kind: 'open' })
  receive({ kind: 'open' })
}
