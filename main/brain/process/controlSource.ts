/*
 * Queues values and hands them to the listeners strictly one at a time. A push or a new
 * subscription starts a drain unless one is running, and the drain goes on until the queue or the
 * set of listeners is empty. A listener that fails closes the source for good, and later pushes
 * and `stop` throw its error.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

const CAPACITY = 128

export type ControlListener<Value> = (value: Value) => void | Promise<void>

/** An ordered queue whose listeners each finish with a value before anybody gets the next one. */
export interface ControlSource<Value> {
  isIdle(): boolean
  push(value: Value): void
  subscribe(listener: ControlListener<Value>): () => void
  /** Delivers what waits, then closes. Fails when a listener had failed. */
  stop(): Promise<void>
}

/** Of the values with one key only the newest waits. `failed` hears of the listener whose failure closed the source. */
export function createControlSource<Value extends object>(
  keyOf: (value: Value) => string | undefined,
  failed: (error: unknown) => void,
): ControlSource<Value> {
  // Each subscription gets an object of its own, so one function subscribed twice is called twice
  // and each unsubscribe ends just its own.
  const listeners = new Set<{ readonly deliver: ControlListener<Value> }>()
  let waiting: Value[] = []
  let state: 'open' | 'stopping' | 'closed' = 'open'
  let running: Promise<void> | undefined
  let failure: { readonly error: unknown } | undefined

  const close = (): void => {
    state = 'closed'
    waiting = []
  }

  const deliverAll = async (): Promise<void> => {
    while (listeners.size > 0) {
      const value = waiting.shift()
      if (!value) return
      for (const listener of [...listeners]) {
        // The loop runs over a copy, so a listener that left while an earlier one was busy has to
        // be skipped here.
        if (listeners.has(listener)) await listener.deliver(value)
      }
    }
  }

  const drain = (): void => {
    if (running || listeners.size === 0 || waiting.length === 0) return
    running = deliverAll()
      .catch((error: unknown) => {
        failure = { error }
        close()
        failed(error)
      })
      .finally(() => {
        // A push made after the queue ran empty but before this point still found `running` set
        // and started nothing, so the queue is looked at again.
        running = undefined
        drain()
      })
  }

  const refusal = (): RpcError => new RpcError(RpcErrorCodes.closed, 'control_source_closed')

  return {
    isIdle: () => !running && waiting.length === 0,
    push(value) {
      if (state !== 'open') throw failure ? failure.error : refusal()
      const key = keyOf(value)
      // This comes before the capacity check: with 128 waiting and one of the same key among them,
      // 127 stay and the newer value fits, at the back.
      if (key !== undefined) waiting = waiting.filter((other) => keyOf(other) !== key)
      if (waiting.length >= CAPACITY) throw new RpcError(RpcErrorCodes.busy, 'control_source_overflow')
      // The clone keeps later changes by the caller out of the queue.
      waiting.push(structuredClone(value))
      drain()
    },
    subscribe(deliver) {
      if (state !== 'open') throw refusal()
      const listener = { deliver }
      listeners.add(listener)
      drain()
      return () => void listeners.delete(listener)
    },
    async stop() {
      if (state === 'open') state = 'stopping'
      // It takes a loop, because the end of one drain may have started another.
      while (running) await running
      close()
      listeners.clear()
      if (failure) throw failure.error
    },
  }
}
