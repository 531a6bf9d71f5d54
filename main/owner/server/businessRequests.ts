import { randomUUID } from 'node:crypto'

import * as z from 'zod'

import { maxLength } from '#contract/common/maxLength.ts'
import { RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { RequestId } from '#contract/rpc/frames.ts'
import { type MethodTable, isNameOf } from '#contract/rpc/tables.ts'

import type { ByteBudget } from './byteBudget.ts'

export interface BusinessRequestsOptions {
  methods: MethodTable
  budget: ByteBudget
  /** Distinguishes the requests of this client from those of all others. */
  clientId: string
  /** To the brain. */
  forward: (message: unknown) => void
  /** To the client, which is closed for the reason when it can't take the message. */
  answer: (message: unknown, closeReason: string) => void
  timedOut: (method: string) => void
}

export type BusinessViolation = 'invalid_request' | 'invalid_params' | 'frame_overflow'

interface PendingRequest {
  id: RequestId
  guard: NodeJS.Timeout
  release: () => void
}

const MAX_PENDING = 16
const REQUEST_GUARD_MS = 120_000
const REQUEST_GUARD_GRACE_MS = 30_000

const requestSchema = z.strictObject({
  jsonrpc: z.literal('2.0'),
  id: z.union([z.string().check(maxLength(100)), z.int(), z.null()]),
  method: z.string().check(maxLength(100)),
  params: z.unknown().optional(),
})

/** What one client has asked of the brain and still waits for. */
export class BusinessRequests {
  readonly #options: BusinessRequestsOptions
  readonly #pending = new Map<string, PendingRequest>()

  constructor(options: BusinessRequestsOptions) {
    this.#options = options
  }

  /** Gives why the client must go, when it must. */
  accept(message: unknown, bytes: number): BusinessViolation | undefined {
    const { methods, budget, clientId, forward } = this.#options
    const request = requestSchema.safeParse(message)
    if (!request.success || !isNameOf(methods, request.data.method)) return 'invalid_request'
    const { id, method, params } = request.data
    const entry = methods[method]
    if (!entry?.params.safeParse(params).success) return 'invalid_params'
    const release = budget.reserve(bytes)
    if (!release) return 'frame_overflow'
    if (this.#pending.size >= MAX_PENDING) {
      release()
      this.#fail(id, RpcErrorCodes.busy, 'background_busy')
      return undefined
    }
    // Clients choose their ids themselves, and two may choose the same.
    const route = `client:${clientId}:${randomUUID()}`
    const guardMs = Math.max(REQUEST_GUARD_MS, (entry.timeoutMs ?? 0) + REQUEST_GUARD_GRACE_MS)
    const guard = setTimeout(() => {
      this.#take(route)
      this.#options.timedOut(method)
      this.#fail(id, RpcErrorCodes.timeout, 'background_request_timeout')
    }, guardMs)
    this.#pending.set(route, { id, guard, release })
    forward({ jsonrpc: '2.0', id: route, method, ...(params !== undefined && { params }) })
    return undefined
  }

  /** False when the answer is for somebody else. */
  settle(route: string, message: object): boolean {
    const request = this.#take(route)
    if (request) this.#options.answer({ ...message, id: request.id }, 'post_failed')
    return request !== undefined
  }

  dispose(): void {
    for (const route of this.#pending.keys()) this.#take(route)
  }

  #take(route: string): PendingRequest | undefined {
    const request = this.#pending.get(route)
    if (!request) return undefined
    this.#pending.delete(route)
    clearTimeout(request.guard)
    request.release()
    return request
  }

  #fail(id: RequestId, code: number, message: string): void {
    this.#options.answer({ jsonrpc: '2.0', id, error: { code, message } }, 'reply_send_failed')
  }
}
