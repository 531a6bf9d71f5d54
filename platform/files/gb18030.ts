/** Characters outside of the first plane follow each other from here on. */
const FURTHER_PLANES = 189_000
const FIRST_PLANE = 39_420

let codes: ReadonlyMap<string, readonly number[]> | undefined

/** The encoding of older Chinese files, GBK included. The system reads it but can't write it. */
export function encodeGb18030(text: string): Buffer {
  codes ??= readCodes()
  const bytes: number[] = []
  for (const character of text) {
    const code = character.codePointAt(0) ?? 0
    if (code < 0x80) bytes.push(code)
    else bytes.push(...(codes.get(character) ?? fourBytes(code - 0x1_0000 + FURTHER_PLANES)))
  }
  return Buffer.from(bytes)
}

/** All characters of the first plane, as the system's own decoder reads them. */
function readCodes(): Map<string, readonly number[]> {
  const all: (readonly number[])[] = Array.from({ length: FIRST_PLANE }, (_, index) => fourBytes(index))
  for (let lead = 0x81; lead <= 0xfe; lead++) {
    for (let trail = 0x40; trail <= 0xfe; trail++) if (trail !== 0x7f) all.push([lead, trail])
  }
  const characters = Array.from(new TextDecoder('gb18030').decode(Uint8Array.from(all.flat())))
  // The shorter codes come last and win.
  return new Map(characters.map((character, index) => [character, all[index] ?? []]))
}

const fourBytes = (index: number): number[] => [
  0x81 + Math.floor(index / 12_600), 0x30 + Math.floor((index % 12_600) / 1260), 0x81 + Math.floor((index % 1260) / 10), 0x30 + (index % 10),
]
