/**
 * Text for a value of JSON types and byte arrays, and back. Both run in pages too, put there as their source text, so
 * they refer to nothing outside themselves.
 */
export function pack(value: unknown, toBase64: (bytes: Uint8Array) => string): string {
  const holdsBytes = (item: unknown): boolean => {
    if (typeof item !== 'object' || item === null) return false
    if (ArrayBuffer.isView(item) || item instanceof ArrayBuffer) return true
    return Array.isArray(item) ? item.some(holdsBytes) : Object.values(item).some(holdsBytes)
  }
  const tag = (item: unknown): unknown => {
    if (typeof item !== 'object' || item === null) return item
    if (item instanceof ArrayBuffer) return { $bytes: toBase64(new Uint8Array(item)) }
    if (ArrayBuffer.isView(item)) return { $bytes: toBase64(new Uint8Array(item.buffer, item.byteOffset, item.byteLength)) }
    if (Array.isArray(item)) return item.map(tag)
    return Object.fromEntries(Object.entries(item).map(([key, part]) => [key, tag(part)]))
  }
  // Most messages hold no bytes, and then the built-in writer alone is several times as fast.
  return holdsBytes(value) ? `b${JSON.stringify(tag(value))}` : `j${JSON.stringify(value)}`
}

export function unpack(text: string, fromBase64: (text: string) => Uint8Array): unknown {
  const value: unknown = JSON.parse(text.slice(1))
  if (text[0] === 'j') return value
  const untag = (item: unknown): unknown => {
    if (typeof item !== 'object' || item === null) return item
    if (Array.isArray(item)) return item.map(untag)
    if ('$bytes' in item && typeof item.$bytes === 'string') return fromBase64(item.$bytes)
    return Object.fromEntries(Object.entries(item).map(([key, part]) => [key, untag(part)]))
  }
  return untag(value)
}
