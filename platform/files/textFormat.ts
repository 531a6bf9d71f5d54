import { encodeGb18030 } from './gb18030.ts'

/** How a text lies in its file. */
export interface TextFormat {
  readonly encoding: 'utf-8' | 'utf-16le' | 'utf-16be' | 'gb18030' | 'windows-1252'
  /** It begins with a byte order mark. */
  readonly isMarked: boolean
}

export const UTF_8: TextFormat = { encoding: 'utf-8', isMarked: false }

const MARKS = { 'utf-8': [0xef, 0xbb, 0xbf], 'utf-16le': [0xff, 0xfe], 'utf-16be': [0xfe, 0xff] } as const

/** By the beginning of a file, or all of it; nothing when it isn't a text. */
export function textFormat(bytes: Uint8Array, { isWhole }: { readonly isWhole: boolean }): TextFormat | undefined {
  for (const encoding of ['utf-8', 'utf-16le', 'utf-16be'] as const) {
    if (MARKS[encoding].every((byte, index) => bytes[index] === byte)) return { encoding, isMarked: true }
  }
  if (bytes.includes(0)) return undefined
  const encoding = (['utf-8', 'gb18030'] as const).find((name) => isValid(bytes, name, isWhole))
  return { encoding: encoding ?? 'windows-1252', isMarked: false }
}

function isValid(bytes: Uint8Array, encoding: string, isWhole: boolean): boolean {
  try {
    new TextDecoder(encoding, { fatal: true }).decode(bytes, { stream: !isWhole })
    return true
  } catch {
    return false
  }
}

/** A text with what it takes to write it back as it was; nothing for a file that isn't one. */
export function decodeText(bytes: Uint8Array): { text: string; format: TextFormat } | undefined {
  const format = textFormat(bytes, { isWhole: true })
  return format && { text: new TextDecoder(format.encoding).decode(bytes), format }
}

/** Fails when the encoding has no place for a character. */
export function encodeText(text: string, { encoding, isMarked }: TextFormat): Buffer {
  const bytes = encode(text, encoding)
  return isMarked && encoding in MARKS ? Buffer.concat([Buffer.from(MARKS[encoding as keyof typeof MARKS]), bytes]) : bytes
}

function encode(text: string, encoding: TextFormat['encoding']): Buffer {
  switch (encoding) {
    case 'utf-8': return Buffer.from(text)
    case 'utf-16le': return Buffer.from(text, 'utf16le')
    case 'utf-16be': return Buffer.from(text, 'utf16le').swap16()
    case 'gb18030': return encodeGb18030(text)
    case 'windows-1252': return encodeWestern(text)
  }
}

let western: ReadonlyMap<string, number> | undefined

function encodeWestern(text: string): Buffer {
  western ??= new Map(Array.from(new TextDecoder('windows-1252').decode(Uint8Array.from({ length: 256 }, (_, byte) => byte)), (character, byte) => [character, byte]))
  const codes = western
  return Buffer.from(Array.from(text, (character) => {
    const byte = codes.get(character)
    if (byte === undefined) throw new Error(`The file is in the encoding windows-1252, which has no ${JSON.stringify(character)}.`)
    return byte
  }))
}
