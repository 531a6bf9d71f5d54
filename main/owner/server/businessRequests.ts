import { randomUUID } from 'node:crypto'

import * as z from 'zod'

import type { RequestPart } from '#contract/brain/requestPart.ts'
import { maxLength } from '#contract/common/maxLength.ts'
import { RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { RequestId } from '#contract/rpc/frames.ts'
import { type MethodEntry, type MethodTable, isNameOf } from '#contract/rpc/tables.ts'
import type { BusinessPart } from '#contract/wire/messages.ts'

import { MAX_FRAME } from '../../startup/framedSocket.ts'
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
  bytes: number
  releases: (() => void)[]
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
  /** By the client's name for it, the way of a request that is still coming in pieces. */
  readonly #transfers = new Map<string, string>()

  constructor(options: BusinessRequestsOptions) {
    this.#options = options
  }

  /** Gives why the client must go, when it must. */
  accept(message: unknown, bytes: number): BusinessViolation | undefined {
    const request = requestSchema.safeParse(message)
    const entry = request.success ? this.#entry(request.data.method) : undefined
    if (!request.success || !entry) return 'invalid_request'
    const { id, method, params } = request.data
    if (!entry.params.safeParse(params).success) return 'invalid_params'
    const route = this.#begin(id, method, entry)
    if (route === undefined) return undefined
    if (!this.#retain(route, bytes)) return 'frame_overflow'
    this.#options.forward({ jsonrpc: '2.0', id: route, method, ...(params !== undefined && { params }) })
    return undefined
  }

  /** Hands on a piece of a long request at once. Its parameters are the brain's to check. */
  acceptPart({ transfer, request, text, last }: BusinessPart, bytes: number): BusinessViolation | undefined {
    if (request) {
      const entry = this.#entry(request.method)
      if (!entry || this.#transfers.has(transfer)) return 'invalid_request'
      const route = this.#begin(request.id, request.method, entry)
      if (route !== undefined) this.#transfers.set(transfer, route)
    }
    const route = this.#transfers.get(transfer)
    // Refused, or given up since.
    if (route === undefined) return undefined
    if (!this.#retain(route, bytes)) return 'frame_overflow'
    if (last) this.#transfers.delete(transfer)
    this.#forwardPart({ id: route, ...(request && { method: request.method }), text, ...(last && { end: 'whole' }) })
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

  #entry(method: string): MethodEntry | undefined {
    const { methods } = this.#options
    return isNameOf(methods, method) ? methods[method] : undefined
  }

  /** Gives the request's id on the way to the brain, or answers that there are too many. */
  #begin(id: RequestId, method: string, { timeoutMs = 0 }: MethodEntry): string | undefined {
    if (this.#pending.size >= MAX_PENDING) {
      this.#fail(id, RpcErrorCodes.busy, 'background_busy')
      return undefined
    }
    // Clients choose their ids themselves, and two may choose the same.
    const route = `client:${this.#options.clientId}:${randomUUID()}`
    const guard = setTimeout(() => {
      this.#take(route)
      this.#options.timedOut(method)
      this.#fail(id, RpcErrorCodes.timeout, 'background_request_timeout')
    }, Math.max(REQUEST_GUARD_MS, timeoutMs + REQUEST_GUARD_GRACE_MS))
    this.#pending.set(route, { id, guard, bytes: 0, releases: [] })
    return route
  }

  #retain(route: string, bytes: number): boolean {
    const request = this.#pending.get(route)
    const release = request && request.bytes + bytes <= MAX_FRAME ? this.#options.budget.reserve(bytes) : undefined
    if (!request || !release) return false
    request.bytes += bytes
    request.releases.push(release)
    return true
  }

  #take(route: string): PendingRequest | undefined {
    const request = this.#pending.get(route)
    if (!request) return undefined
    this.#pending.delete(route)
    clearTimeout(request.guard)
    for (const release of request.releases) release()
    for (const [transfer, under] of this.#transfers) {
      if (under !== route) continue
      this.#transfers.delete(transfer)
      this.#forwardPart({ id: route, text: '', end: 'given-up' })
    }
    return request
  }

  #forwardPart(part: Omit<RequestPart, '$veskbot'>): void {
    this.#options.forward({ $veskbot: 'request.part', ...part } satisfies RequestPart)
  }

  #fail(id: RequestId, code: number, message: string): void {
    this.#options.answer({ jsonrpc: '2.0', id, error: { code, message } }, 'reply_send_failed')
  }
}
