const LINE_END = 10
const EQUALS = 61
const BLANK = 32
const QUOTES = [34, 39]
const MAX_PREFIX = 256
/** A comment mark, which stays, and the name of a setting. */
const NAME = /^(\s*#?\s*)(?:export\s+)?([A-Za-z_]\w{0,127})\s*$/

/**
 * Leaves of an example of settings only their names: people put their real values there, too, over several lines and in
 * comments.
 */
export function envExampleFilter(): (chunk: Buffer) => Buffer {
  let prefix = ''
  let part: 'name' | 'before value' | 'rest' = 'name'
  /** In which the value stands that is being left out; it ends with the same one. */
  let quote: number | undefined
  return (chunk) => {
    let kept = ''
    for (const byte of chunk) {
      if (quote !== undefined) {
        if (byte === quote) quote = undefined
      } else if (byte === LINE_END) {
        prefix = ''
        part = 'name'
      } else if (part === 'before value') {
        if (byte === BLANK) continue
        if (QUOTES.includes(byte)) quote = byte
        part = 'rest'
      } else if (part === 'name') {
        if (byte === EQUALS) {
          const [, mark = '', name] = NAME.exec(prefix) ?? []
          if (name) kept += `${mark}${name}=\n`
          part = 'before value'
        } else if (byte >= 128 || prefix.length >= MAX_PREFIX) part = 'rest'
        else prefix += String.fromCharCode(byte)
      }
    }
    return Buffer.from(kept)
  }
}
