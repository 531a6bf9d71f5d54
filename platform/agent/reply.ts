import { sleep } from '../base/wait.ts'
import { ModelFailure } from '../models/failure.ts'
import { streamModel, type ModelPiece, type ModelRequest } from '../models/stream.ts'

export type Reply = Extract<ModelPiece, { type: 'end' }>

/** How long to wait before each new try. */
const RETRY_DELAYS_MS = [1000, 3000, 8000]
const LONGEST_RETRY_MS = 30_000
/** A server that kept silent for longer would most likely do so again. */
const LONGEST_FAILED_TRY_MS = 60_000

export interface Retry {
  readonly attempt: number
  readonly maxAttempts: number
}

interface ReplyListener {
  readonly onPiece: (piece: Exclude<ModelPiece, Reply>) => void
  /** Hears of each new try, and of nothing once the server answers. */
  readonly onRetry: (retry?: Retry) => Promise<unknown>
}

/** Reads a reply to its end. A server that was too busy to begin one is asked again. */
export async function readReply(request: ModelRequest, { onPiece, onRetry }: ReplyListener): Promise<Reply> {
  for (let tries = 0; ; tries++) {
    let hasBegun = false
    let isRetry = tries > 0
    const startedAt = performance.now()
    try {
      for await (const piece of streamModel(request)) {
        if (isRetry) await onRetry()
        isRetry = false
        if (piece.type === 'end') return piece
        hasBegun ||= piece.type === 'text'
        onPiece(piece)
      }
    } catch (error) {
      const isFinal = hasBegun || performance.now() - startedAt > LONGEST_FAILED_TRY_MS
      const delay = isFinal ? undefined : retryDelay(error, tries)
      if (delay === undefined) throw error
      await onRetry({ attempt: tries + 1, maxAttempts: RETRY_DELAYS_MS.length })
      await sleep(delay, request.signal)
    }
  }
}

/** A busy or unreachable server may answer the same request a little later. */
function retryDelay(error: unknown, tries: number): number | undefined {
  if (!(error instanceof ModelFailure)) return undefined
  const { reason, retryAfterMs: asked } = error
  if (asked === undefined && !['rate_limited', 'provider_overloaded', 'network'].includes(reason)) return undefined
  const delay = RETRY_DELAYS_MS[tries]
  return delay === undefined || (asked ?? 0) > LONGEST_RETRY_MS ? undefined : Math.max(delay, asked ?? 0)
}
