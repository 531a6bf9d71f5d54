import type * as z from 'zod'

import { RpcError, RpcErrorCodes, validationIssues, type ValidationIssue } from './errors.ts'
import { resumeParamsSchema, type RequestId, type RpcRequest } from './frames.ts'
import type { RpcPort } from './port.ts'
import { isNameOf, type MethodEntry, type MethodTable, type Name, type Params, type ResultInput } from './tables.ts'

export interface HandlerContext {
  /** Aborted when the far side gives the request up or the peer closes. */
  readonly signal: AbortSignal
  /** Sends one partial result; there on ports that carry them. */
  readonly stream?: (chunk: unknown) => void
}

export type Handler<Methods extends MethodTable, Method extends Name<Methods>> = (
  params: Params<Methods, Method>,
  context: HandlerContext,
) => ResultInput<Methods, Method> | Promise<ResultInput<Methods, Method>>

export interface ServingFailure {
  method: string
  stage: 'params' | 'handler' | 'result'
  issues?: ValidationIssue[]
}

export interface ServingOptions<Methods extends MethodTable> {
  /** What this peer may call and what it may serve: both ends hold one table. */
  methods: Methods
  /** Lets errors carry data, which is sent and kept only when it passes. */
  errorDataSchema?: z.ZodType
  /** Told of served requests that fail, with what a schema refused; none of it reaches the far side. */
  onError?: (failure: ServingFailure) => void
}

/** Answered by every peer itself, from the events that it emitted. */
const RESUME = 'events.resume'

/** Checks the parameters at once and gives back the work that is to be done with them. */
type Prepare = (params: unknown) => (context: HandlerContext) => unknown

/** The requests that one peer serves. What needs no waiting is answered before the next message is taken. */
export class Requests<Methods extends MethodTable> {
  readonly #port: RpcPort
  readonly #options: ServingOptions<Methods>
  readonly #handlers = new Map<string, Prepare>()
  readonly #running = new Set<AbortController>()
  /** Those of the running requests that have a text id, which alone the far side can cancel. */
  readonly #active = new Map<string, AbortController>()
  #closed = false

  constructor(port: RpcPort, options: ServingOptions<Methods>, history: { resume(afterSeq: number): unknown }) {
    this.#port = port
    this.#options = options
    this.#handlers.set(RESUME, (value) => {
      const { afterSeq } = acceptParams(resumeParamsSchema, value)
      return () => history.resume(afterSeq)
    })
  }

  handle<Method extends Name<Methods>>(method: Method, handler: Handler<Methods, Method>): void {
    if (method === RESUME) throw new Error('events.resume is managed by the peer')
    const { methods } = this.#options
    if (!isNameOf(methods, method)) throw methodNotFound()
    this.#handlers.set(method, (value) => {
      // Read only now, since an entry may be made on its first use.
      const schema: Methods[Method]['params'] | undefined = methods[method]?.params
      if (!schema) throw methodNotFound()
      const params = acceptParams(schema, value)
      return (context) => handler(params, context)
    })
  }

  serve(request: RpcRequest): void {
    const { methods } = this.#options
    const entry = isNameOf(methods, request.method) ? methods[request.method] : undefined
    if (!entry) this.fail(request.id, methodNotFound())
    else if (typeof request.id === 'string' && this.#active.has(request.id)) {
      this.fail(request.id, new RpcError(RpcErrorCodes.busy, 'Request already active'))
    } else void this.#run(request, entry)
  }

  /** Answers with an error; an error of another kind than `RpcError` stays on this side. */
  fail(id: RequestId | undefined, error: unknown): void {
    if (id === undefined || this.#closed) return
    const { code, message, data } = error instanceof RpcError ? error : new RpcError(RpcErrorCodes.internal, 'Internal error')
    const detail = data === undefined ? undefined : this.#options.errorDataSchema?.safeParse(data).data
    try {
      this.#port.post({ jsonrpc: '2.0', id, error: { code, message, ...(detail !== undefined && { data: detail }) } })
    } catch {
      // The asker's own deadline ends a call that no answer can reach.
    }
  }

  cancel(id: string): void {
    this.#active.get(id)?.abort(cancelled())
  }

  dispose(): void {
    this.#closed = true
    this.#handlers.clear()
    for (const controller of this.#running) controller.abort(cancelled())
  }

  async #run({ id, method, params }: RpcRequest, entry: MethodEntry): Promise<void> {
    const controller = new AbortController()
    const { signal } = controller
    this.#running.add(controller)
    if (typeof id === 'string') this.#active.set(id, controller)
    let sequence = 0
    const sendStream = (part: { done: true } | { done: false; chunk: unknown }) => {
      if (typeof id === 'string') this.#port.sendStream?.({ $veskbot: 'rpc.stream', id, sequence: sequence++, ...part })
    }
    const stream = (chunk: unknown) => {
      signal.throwIfAborted()
      sendStream({ done: false, chunk })
    }
    let stage: ServingFailure['stage'] = 'params'
    try {
      const prepare = this.#handlers.get(method) ?? unserved(entry)
      const work = prepare(params)
      stage = 'handler'
      const outcome = work(this.#port.sendStream ? { signal, stream } : { signal })
      const value = outcome instanceof Promise ? await outcome : outcome
      signal.throwIfAborted()
      stage = 'result'
      const result = accept(entry.result, value, RpcErrorCodes.internal, 'Result validation failed')
      sendStream({ done: true })
      if (id !== undefined) this.#port.post({ jsonrpc: '2.0', id, result })
    } catch (error) {
      if (!signal.aborted) this.#report({ method, stage, ...(error instanceof Refusal && { issues: error.issues }) })
      this.fail(id, signal.aborted ? signal.reason : error)
    } finally {
      this.#running.delete(controller)
      if (typeof id === 'string') this.#active.delete(id)
    }
  }

  #report(failure: ServingFailure): void {
    try {
      this.#options.onError?.(failure)
    } catch {
      // Diagnostics must not change what the far side gets.
    }
  }
}

/** A value that its schema refused, with the issues for the diagnostics of this side only. */
class Refusal extends RpcError {
  readonly issues: ValidationIssue[]

  constructor(code: number, message: string, refusal: z.ZodError) {
    super(code, message)
    this.issues = validationIssues(refusal)
  }
}

function accept<Schema extends z.ZodType>(schema: Schema, value: unknown, code: number, message: string): z.output<Schema> {
  const checked = schema.safeParse(value)
  if (checked.success) return checked.data
  throw new Refusal(code, message, checked.error)
}

const acceptParams = <Schema extends z.ZodType>(schema: Schema, value: unknown): z.output<Schema> =>
  accept(schema, value, RpcErrorCodes.invalidParams, 'Schema validation failed')

const unserved = (entry: MethodEntry): Prepare => (value) => {
  acceptParams(entry.params, value)
  return () => {
    throw methodNotFound()
  }
}

const methodNotFound = () => new RpcError(RpcErrorCodes.methodNotFound, 'Method not found')

const cancelled = () => new RpcError(RpcErrorCodes.closed, 'RPC cancelled')
