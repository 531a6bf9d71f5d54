const LF = 10
const CR = 13

const PROBE_BYTES = 64 * 1024
/** Enough to tell "event:endpoint" from everything else. */
const PROBE_LINE = 32

/** Gives a function that takes a stream's pieces and throws when one event of it grows too large. */
export function sseFrameLimit(maximum: number): (chunk: Uint8Array) => void {
  let count = 0
  let isLineEmpty = true
  /** A CR was the last byte: whether an LF follows decides where its line ends. */
  let endsWithCr = false
  const endLine = (): void => {
    if (isLineEmpty) count = 0
    isLineEmpty = true
  }
  return (chunk) => {
    for (const byte of chunk) {
      if (endsWithCr && byte !== LF) endLine()
      count++
      if (count > maximum) throw new Error('MCP SSE event exceeds size limit')
      if (byte === LF) endLine()
      else if (byte !== CR) isLineEmpty = false
      endsWithCr = byte === CR
    }
  }
}

/** Gives a function that tells by a stream's first event which transport its server speaks; nothing while that is open. */
export function legacyEndpointProbe(): (chunk: Uint8Array) => 'modern' | 'legacy' | undefined {
  let inspected = 0
  let line = ''
  let event = ''
  let hasData = false
  let wasCr = false
  const endLine = (): 'modern' | 'legacy' | undefined => {
    const text = line
    line = ''
    if (text.startsWith('event:')) event = text.slice('event:'.length).replace(/^ /, '')
    else if (text === 'data' || text.startsWith('data:')) hasData = true
    if (text !== '') return undefined
    if (hasData) return event === 'endpoint' ? 'legacy' : 'modern'
    event = ''
    return undefined
  }
  return (chunk) => {
    for (const byte of chunk) {
      if (++inspected > PROBE_BYTES) return 'modern'
      const isSecondHalf = byte === LF && wasCr
      wasCr = byte === CR
      if (isSecondHalf) continue
      if (byte === LF || byte === CR) {
        const verdict = endLine()
        if (verdict) return verdict
      } else if (line.length < PROBE_LINE) line += String.fromCharCode(byte)
    }
    return undefined
  }
}
