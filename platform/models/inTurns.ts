import type { ModelPiece } from './stream.ts'

type Written = Extract<ModelPiece, { text: string }>

/** More than any model writes in one round of the event loop. */
const MAX_IN_ROUND = 20
/** After this long, others get their turn. */
const MAX_ROUND_MS = 8

/**
 * Passes the pieces of a reply on as they come. A flood of them keeps nobody else waiting: all that exceeds what a round
 * of the event loop may bring becomes one piece.
 */
export async function* inTurns(pieces: AsyncGenerator<ModelPiece, void, undefined>): AsyncGenerator<ModelPiece, void, undefined> {
  const read = () => pieces.next().then((result) => ({ result }), (error: unknown) => ({ error }))
  let pending: ReturnType<typeof read> | undefined
  let held: Written | undefined
  let round: Round | undefined
  try {
    for (;;) {
      if (!round || round.isOver) {
        if (held) yield held
        held = undefined
        round = beginRound(round)
      }
      pending ??= read()
      // What is held waits for more only as long as the round lasts.
      const next = held ? await Promise.race([pending, round.end]) : await pending
      const piece = next && 'result' in next && !next.result.done ? next.result.value : undefined
      if (next) pending = undefined
      if (piece && 'text' in piece && ++round.pieces > MAX_IN_ROUND && (!held || held.type === piece.type)) {
        held = { type: piece.type, text: (held?.text ?? '') + piece.text }
        if (performance.now() - round.startedAt > MAX_ROUND_MS) await round.end
        continue
      }
      if (held) yield held
      held = undefined
      if (piece) yield piece
      else if (next && 'error' in next) throw next.error
      else if (next) return
    }
  } finally {
    pieces.return().catch(() => {})
  }
}

interface Round {
  readonly startedAt: number
  readonly end: Promise<undefined>
  isOver: boolean
  pieces: number
}

function beginRound(last: Round | undefined): Round {
  const { promise: end, resolve } = Promise.withResolvers<undefined>()
  const round: Round = { startedAt: performance.now(), end, isOver: false, pieces: last && last.pieces > MAX_IN_ROUND ? MAX_IN_ROUND : 0 }
  setImmediate(() => {
    round.isOver = true
    resolve(undefined)
  })
  return round
}
