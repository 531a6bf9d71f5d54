/** Bounds what all connections together keep in memory. */
export interface ByteBudget {
  /** Gives how to release the bytes, or nothing when they don't fit. */
  reserve: (bytes: number) => (() => void) | undefined
}

export function createByteBudget(limit: number): ByteBudget {
  let retained = 0
  return {
    reserve(bytes) {
      if (retained + bytes > limit) return undefined
      retained += bytes
      return () => {
        retained -= bytes
      }
    },
  }
}
