import type { APICallError } from '@ai-sdk/provider'

import * as z from 'zod'

import { errorCode } from '../base/systemError.ts'

/** Why a model did not answer. */
export type ModelFailureReason =
  | 'auth_failed'
  | 'billing'
  | 'quota_exhausted'
  | 'rate_limited'
  | 'context_overflow'
  | 'provider_rejected'
  | 'provider_overloaded'
  | 'provider_error'
  | 'network'
  | 'proxy_auth_failed'
  | 'proxy_unavailable'

export class ModelFailure extends Error {
  override readonly name = 'ModelFailure'
  readonly reason: ModelFailureReason
  readonly status: number | undefined
  /** The provider's own words; they may quote what was sent. */
  readonly detail: string
  /** After how long the same request may succeed, if anybody knows that it may. */
  readonly retryAfterMs: number | undefined

  constructor(reason: ModelFailureReason, detail: string, status?: number, retryAfterMs?: number) {
    super(reason)
    this.reason = reason
    this.detail = detail
    this.status = status
    this.retryAfterMs = retryAfterMs
  }
}

export function modelFailure(error: unknown): ModelFailure {
  if (error instanceof ModelFailure) return error
  const tunnel = proxyRefusal(error)
  if (tunnel) return new ModelFailure(tunnel === 407 ? 'proxy_auth_failed' : 'proxy_unavailable', `Proxy answered ${tunnel}`)
  if (isApiCallError(error)) {
    const detail = `${error.message} ${error.responseBody ?? ''}`.trim()
    if (error.statusCode === undefined || error.statusCode < 400) return new ModelFailure('network', detail)
    return failureOfStatus(error.statusCode, detail, error.responseHeaders?.['retry-after'])
  }
  if (isConnectionFault(error)) return new ModelFailure('network', error.message)
  const report = reportSchema.safeParse(error)
  if (report.success) return failureOfStatus(statusOf(report.data), textOf(error))
  return new ModelFailure('provider_error', textOf(error))
}

/** What a server tells of an error when its answer has begun, and it is too late for a status. */
const reportSchema = z.object({ type: z.string().nullish(), code: z.union([z.string(), z.number()]).nullish(), message: z.string() })

function statusOf({ type, code }: z.output<typeof reportSchema>): number {
  if (typeof code === 'number' && code >= 400) return code
  const kind = `${type} ${code}`
  return Number(Object.entries(reported).find(([, words]) => words.test(kind))?.[0] ?? 500)
}

const reported: Readonly<Record<number, RegExp>> = {
  401: /authentication|invalid_api_key/,
  402: /billing/,
  429: /rate_limit|insufficient_quota/,
  400: /invalid_request|context_length/,
  503: /overloaded|unavailable/,
}

/** The status with which a proxy refused to connect, found under what `fetch` wraps around it. */
export function proxyRefusal(error: unknown): number | undefined {
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    const status = /^Proxy response \((\d+)\)/.exec(cause.message)?.[1]
    if (status) return Number(status)
  }
  return undefined
}

export const failureOfStatus = (status: number, detail: string, retryAfter?: string): ModelFailure =>
  new ModelFailure(reasonOf(status, detail), detail, status, retryAfter === undefined ? undefined : waitingTime(retryAfter))

// By its shape, since the class belongs to a library that loads only with the first request.
const isApiCallError = (error: unknown): error is APICallError =>
  error instanceof Error && error.name === 'AI_APICallError' && 'isRetryable' in error

/** What `fetch` throws when a connection cannot be made or breaks in the middle of an answer. */
const isConnectionFault = (error: unknown): error is Error =>
  error instanceof Error && (error instanceof TypeError || error.name === 'AbortError' || errorCode(error) !== undefined)

function reasonOf(status: number, detail: string): ModelFailureReason {
  if (status === 401 || status === 403) return 'auth_failed'
  if (status === 402) return 'billing'
  if (status === 429) return /insufficient_quota|quota.{0,20}exceeded|exceeded.{0,40}quota/i.test(detail) ? 'quota_exhausted' : 'rate_limited'
  if (status === 413 || (status < 500 && isOverflow(detail))) return 'context_overflow'
  if (status < 500) return 'provider_rejected'
  return status === 503 || status === 529 ? 'provider_overloaded' : 'provider_error'
}

const isOverflow = (detail: string): boolean =>
  /context.{0,10}(length|window|size|limit)|prompt is too long|too many (input )?tokens|maximum.{0,30}tokens|input token count/i.test(detail)

function waitingTime(retryAfter: string): number | undefined {
  const ms = /^\d+$/.test(retryAfter) ? Number(retryAfter) * 1000 : Date.parse(retryAfter) - Date.now()
  return ms > 0 ? ms : undefined
}

/** The words of any error, as providers also send errors that are no `Error`. */
function textOf(error: unknown): string {
  if (error instanceof Error) return error.message
  return typeof error === 'string' ? error : JSON.stringify(error) ?? 'unknown'
}
