const LINE_END = 10
const EQUALS = 61

/** Leaves of an example of settings only their names: people put their real values there, too. */
export function envExampleFilter(): (chunk: Buffer) => Buffer {
  let isValue = false
  return (chunk) => {
    const kept = chunk.filter((byte) => {
      if (byte === LINE_END) isValue = false
      const isKept = !isValue
      if (byte === EQUALS) isValue = true
      return isKept
    })
    return Buffer.from(kept)
  }
}
