import type { Events } from '#contract/events.ts'
import type { Payload } from '#contract/rpc/tables.ts'

export type Piece = Pick<Payload<Events, 'chat.delta'>, 'messageId' | 'text' | 'newReply'>

/** Gathers the pieces of replies, of which hundreds may come in a second, until the next frame or an earlier call shows them. */
export class Pieces {
  readonly #show: (pieces: readonly Piece[]) => void
  #waiting: Piece[] = []
  #frame = 0

  constructor(show: (pieces: readonly Piece[]) => void) {
    this.#show = show
  }

  add(piece: Piece): void {
    const last = this.#waiting.at(-1)
    if (last?.messageId === piece.messageId && !piece.newReply) this.#waiting.splice(-1, 1, { ...last, text: last.text + piece.text })
    else this.#waiting.push(piece)
    this.#frame ||= requestAnimationFrame(() => this.flush())
  }

  flush(): void {
    this.dispose()
    if (this.#waiting.length > 0) this.#show(this.#waiting.splice(0))
  }

  dispose(): void {
    cancelAnimationFrame(this.#frame)
    this.#frame = 0
  }
}
