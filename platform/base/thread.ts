import { once } from 'node:events'
import { parentPort, Worker, type ResourceLimits } from 'node:worker_threads'

/** What a thread can do. Input and output are copied on their way. */
type Functions = Readonly<Record<string, (input: never) => unknown>>
type Input<Function> = Function extends (input: infer Input) => unknown ? Input : never
type Output<Function> = Function extends (input: never) => infer Output ? Awaited<Output> : never

interface Call {
  readonly name: string
  readonly input: unknown
  readonly resolve: (output: never) => void
  readonly reject: (reason: unknown) => void
}
type Answer = { readonly output: unknown } | { readonly error: unknown }

export interface ThreadOptions {
  /** What the program finds as its `workerData`. */
  readonly data?: unknown
  readonly limits?: ResourceLimits
}

/**
 * Work that would hold everybody else up, done by a thread of its own: a program whose name ends in ".thread.ts". The thread
 * starts with the first call and answers one after the other.
 */
export class Thread<Served extends Functions> implements AsyncDisposable {
  readonly #program: URL
  readonly #options: ThreadOptions
  /** The first is under way. */
  readonly #calls: Call[] = []
  #worker: Worker | undefined
  #closed = false

  /** `program` is `new URL('name.thread.ts', import.meta.url)`, for the built program too. */
  constructor(program: URL, options: ThreadOptions = {}) {
    this.#program = import.meta.url.endsWith('.ts') ? program : new URL(program.href.replace(/\.ts$/, '.js'))
    this.#options = options
  }

  async call<Name extends keyof Served & string>(name: Name, input: Input<Served[Name]>, signal?: AbortSignal): Promise<Output<Served[Name]>> {
    signal?.throwIfAborted()
    if (this.#closed) throw new Error('thread_closed')
    const { promise, resolve, reject } = Promise.withResolvers<Output<Served[Name]>>()
    const call: Call = { name, input, resolve, reject }
    const giveUp = (): void => this.#giveUp(call, signal?.reason)
    signal?.addEventListener('abort', giveUp, { once: true })
    if (this.#calls.push(call) === 1) this.#next()
    try {
      return await promise
    } finally {
      signal?.removeEventListener('abort', giveUp)
    }
  }

  /** Lets the thread finish what it was asked for, and ends it. */
  async [Symbol.asyncDispose](): Promise<void> {
    this.#closed = true
    if (this.#calls.length === 0) this.#next()
    if (this.#worker) await once(this.#worker, 'exit')
  }

  #next(): void {
    const [call] = this.#calls
    if (!call) {
      if (this.#closed) this.#worker?.postMessage(null)
      return
    }
    try {
      this.#worker ??= this.#start()
      this.#worker.postMessage({ name: call.name, input: call.input })
    } catch (error) {
      this.#settle(() => call.reject(error))
    }
  }

  #start(): Worker {
    const { data, limits } = this.#options
    const worker = new Worker(this.#program, { workerData: data, ...(limits && { resourceLimits: limits }) })
    const lost = (error: unknown): void => {
      if (worker !== this.#worker) return
      this.#worker = undefined
      this.#settle((call) => call.reject(error))
    }
    worker.on('message', (answer: Answer) => {
      if (worker !== this.#worker) return
      this.#settle((call) => ('error' in answer ? call.reject(answer.error) : call.resolve(answer.output as never)))
    })
    worker.on('error', lost)
    worker.on('exit', () => lost(new Error('thread_ended')))
    return worker
  }

  #settle(tell: (call: Call) => void): void {
    const call = this.#calls.shift()
    if (call) tell(call)
    this.#next()
  }

  /** Nothing but its end stops a thread that computes; the next call starts a new one. */
  #giveUp(call: Call, reason: unknown): void {
    const at = this.#calls.indexOf(call)
    if (at === -1) return
    this.#calls.splice(at, 1)
    call.reject(reason)
    if (at > 0) return
    void this.#worker?.terminate()
    this.#worker = undefined
    this.#next()
  }
}

/** Called by a thread's program: answers its owner with these functions. `finish` is called before it ends in peace. */
export function serveThread<Served extends Functions>(functions: Served, finish?: () => void): Served {
  const port = parentPort
  port?.on('message', (call: { name: string; input: never } | null) => {
    if (!call) {
      finish?.()
      port.close()
      return
    }
    void answer(functions[call.name], call.input).then((result) => port.postMessage(result))
  })
  return functions
}

async function answer(asked: Functions[string] | undefined, input: never): Promise<Answer> {
  try {
    return { output: await asked?.(input) }
  } catch (error) {
    return { error }
  }
}
