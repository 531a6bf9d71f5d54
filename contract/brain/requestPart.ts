/** A piece of a long request, as the owner hands it to the brain. */
export interface RequestPart {
  readonly $veskbot: 'request.part'
  /** The request's id. */
  readonly id: string
  /** With the first piece. */
  readonly method?: string
  readonly text: string
  /** After a piece that is neither, more follow; a request that was given up never becomes whole. */
  readonly end?: 'whole' | 'given-up'
}

export const isRequestPart = (message: unknown): message is RequestPart =>
  typeof message === 'object' && message !== null && '$veskbot' in message && message.$veskbot === 'request.part'
