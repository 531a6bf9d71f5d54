/*
 * Sends requests over a port and settles one promise for each. A call is checked, given an id and
 * a deadline, and stored in a map of pending calls before it is posted. Answers and stream frames
 * come back in by that id. Whatever ends a call first, be it an answer, the deadline, an abort, a
 * bad frame or disposal, takes it out of the map, and later events find nothing to act on.
 */
import * as z from 'zod'

import { RpcError, RpcErrorCodes, validateTimeout } from './errors.ts'
import { rpcErrorSchema, rpcErrorWithDataSchema, successSchema, type PortStreamMessage, type RequestId } from './frames.ts'
import type { RpcPort } from './port.ts'
import { check, isNameOf, type MethodTable, type Name, type Result } from './tables.ts'

export interface CallOptions<Chunk = unknown> {
  signal?: AbortSignal | undefined
  timeoutMs?: number | undefined
  /** Takes each partial result, on ports that carry them. */
  onStream?: ((chunk: Chunk) => void) | undefined
  /** Without one, chunks are given as they come. */
  streamSchema?: z.ZodType<Chunk> | undefined
}

/**
 * The closures are made inside the call, where the result and chunk types are known, so one map
 * can hold calls of different methods.
 */
interface PendingCall {
  /** Ends the timer and stops listening to the caller's signal. */
  release(): void
  answer(message: object, streamDone: boolean): void
  fail(reason: unknown): void
  /** Gives back what is wrong with the chunk, if anything. */
  takeChunk(chunk: unknown): RpcError | undefined
  nextSequence: number
  streamDone: boolean
}

/** The calls that one peer makes over its port, each pending until its answer, its deadline or its signal ends it. */
export class Calls<Methods extends MethodTable> {
  readonly #port: RpcPort
  readonly #methods: Methods
  readonly #timeoutMs: number
  readonly #errorDataSchema: z.ZodType | undefined
  readonly #pending = new Map<string, PendingCall>()
  #closed = false

  constructor(port: RpcPort, methods: Methods, timeoutMs: number, errorDataSchema: z.ZodType | undefined) {
    this.#port = port
    this.#methods = methods
    this.#timeoutMs = validateTimeout(timeoutMs)
    this.#errorDataSchema = errorDataSchema
  }

  call<Method extends Name<Methods>, Chunk>(
    method: Method,
    params: unknown,
    { signal, timeoutMs, onStream, streamSchema = onStream && z.custom<Chunk>() }: CallOptions<Chunk> = {},
  ): Promise<Result<Methods, Method>> {
    // What is thrown inside this function rejects the promise, so a closed peer, an aborted signal
    // or bad params reach the caller as a rejection.
    return new Promise((resolve, reject) => {
      if (this.#closed) throw disposed()
      signal?.throwIfAborted()
      const entry = isNameOf(this.#methods, method) ? this.#methods[method] : undefined
      // The call's own timeout wins over the method's, and that over the default. The deadline is
      // fixed before the params are checked, so the checking uses up time: with 1000 ms allowed
      // and 30 ms spent, the timer below gets 970.
      const expiresAt = Date.now() + Math.ceil(validateTimeout(timeoutMs ?? entry?.timeoutMs ?? this.#timeoutMs))
      if (!entry) throw new RpcError(RpcErrorCodes.methodNotFound, 'Method not found')
      const checked = entry.params.safeParse(params)
      if (!checked.success) throw new RpcError(RpcErrorCodes.invalidParams, 'Schema validation failed')
      const remaining = expiresAt - Date.now()
      if (remaining <= 0) throw new RpcError(RpcErrorCodes.timeout, 'RPC timed out')

      const id = crypto.randomUUID()
      const timer = setTimeout(() => this.#giveUp(id, new RpcError(RpcErrorCodes.timeout, 'RPC timed out')), remaining)
      const abort = () => this.#giveUp(id, signal?.reason)
      signal?.addEventListener('abort', abort, { once: true })
      // Stored before posting, so that a port that answers during the post already finds the call.
      this.#pending.set(id, {
        release: () => {
          clearTimeout(timer)
          signal?.removeEventListener('abort', abort)
        },
        answer: (message, streamDone) => {
          // The answer must have the shape of a success and its result must fit the method's
          // schema. Everything else is read as an error, and what isn't a readable error either
          // ends as a failed validation.
          const success = successSchema.safeParse(message)
          const result = success.success ? check<Methods[Method]['result']>(entry.result, success.data.result) : undefined
          if (!result?.success) reject(this.#failureOf(message))
          else if (onStream && !streamDone) reject(new RpcError(RpcErrorCodes.invalidRequest, 'RPC stream ended without done'))
          else resolve(result.data)
        },
        fail: reject,
        takeChunk: (chunk) => {
          // Without a listener there is normally no schema, and chunks are dropped unread.
          const part = streamSchema?.safeParse(chunk)
          if (!part) return undefined
          if (!part.success) return invalidResult()
          try {
            onStream?.(part.data)
          } catch {
            // A listener's fault is no fault of the call.
          }
          return undefined
        },
        nextSequence: 0,
        streamDone: false,
      })
      // Sends the parsed params, so defaults from the schema reach the far side. The key is left
      // out when there are none.
      const request = { jsonrpc: '2.0' as const, id, method, ...(checked.data !== undefined && { params: checked.data }) }
      try {
        if (this.#port.postRequest) this.#port.postRequest(request, expiresAt)
        else this.#port.post(request)
      } catch (error) {
        // Taking the call also clears its timer and abort listener. If it was settled before the
        // port threw, nothing is left to take and the error is dropped.
        this.#take(id)?.fail(error)
      }
    })
  }

  /** False when no call waits for an answer with this id. */
  answer(id: RequestId, message: object): boolean {
    // Ids made here are strings, so a number can't match. The call is removed first, so a second
    // answer with the same id returns false.
    const call = typeof id === 'string' ? this.#take(id) : undefined
    call?.answer(message, call.streamDone)
    return call !== undefined
  }

  takeStream(frame: PortStreamMessage): void {
    const call = this.#pending.get(frame.id)
    if (!call) return
    // Frames count up from 0 without gaps: after 0 and 1 only 2 is accepted. A repeat, a skip or
    // anything after the done frame ends the call.
    if (call.streamDone || frame.sequence !== call.nextSequence) {
      this.#giveUp(frame.id, new RpcError(RpcErrorCodes.invalidRequest, 'Invalid RPC stream sequence'))
      return
    }
    call.nextSequence += 1
    // The done frame uses up a sequence number, and its chunk is not read. The call stays pending,
    // because only the answer brings the result.
    if (frame.done) {
      call.streamDone = true
      return
    }
    const refusal = call.takeChunk(frame.chunk)
    if (refusal) this.#giveUp(frame.id, refusal)
  }

  dispose(): void {
    this.#closed = true
    // The ids are copied because taking a call deletes from the map. The closed flag is already
    // set, so a retry from a rejection handler is refused. No cancel is sent for these calls.
    for (const id of [...this.#pending.keys()]) this.#take(id)?.fail(disposed())
  }

  /**
   * The only way out of the map, so a call is settled by whoever takes it first, and its timer and
   * listener go with it.
   */
  #take(id: string): PendingCall | undefined {
    const call = this.#pending.get(id)
    this.#pending.delete(id)
    call?.release()
    return call
  }

  /** Ends a call from this side and tells the far side, so that it stops the work. */
  #giveUp(id: string, reason: unknown): void {
    const call = this.#take(id)
    if (!call) return
    // The caller is told first, so a port that throws on cancel can't leave the promise open.
    call.fail(reason)
    try {
      this.#port.cancelRequest?.(id)
    } catch {
      // A far side that cannot be told will find its answer unwanted.
    }
  }

  #failureOf(message: object): RpcError {
    if (!this.#errorDataSchema) {
      const failure = rpcErrorSchema.safeParse(message)
      return failure.success ? new RpcError(failure.data.error.code, failure.data.error.message) : invalidResult()
    }
    const failure = rpcErrorWithDataSchema.safeParse(message)
    if (!failure.success) return invalidResult()
    const { code, message: reason, data } = failure.data.error
    // Data that doesn't fit the schema becomes undefined, while the code and message still get
    // through.
    return new RpcError(code, reason, data === undefined ? undefined : this.#errorDataSchema.safeParse(data).data)
  }
}

const invalidResult = () => new RpcError(RpcErrorCodes.internal, 'Result validation failed')

/**
 * Makes a new error for each use, so rejected calls don't share one object.
 */
export const disposed = () => new RpcError(RpcErrorCodes.closed, 'Peer disposed')
