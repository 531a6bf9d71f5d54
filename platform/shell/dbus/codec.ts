/** A value on the bus. A structure is the list of its members, a dictionary a list of pairs. */
export type BusValue = string | number | boolean | BusVariant | BusValue[]

/** A value that brings its type along. */
export interface BusVariant {
  /**
   * One complete type, such as `s` or `a{sv}`, as both writer and reader handle just one value.
   */
  readonly type: string
  readonly value: BusValue
}

/** Numbers by their type, each as long as its place is even. */
const numbers = {
  y: { size: 1, write: 'writeUInt8', read: 'readUInt8' },
  n: { size: 2, write: 'writeInt16LE', read: 'readInt16LE' },
  q: { size: 2, write: 'writeUInt16LE', read: 'readUInt16LE' },
  i: { size: 4, write: 'writeInt32LE', read: 'readInt32LE' },
  u: { size: 4, write: 'writeUInt32LE', read: 'readUInt32LE' },
  d: { size: 8, write: 'writeDoubleLE', read: 'readDoubleLE' },
} as const

const isNumber = (code: string): code is keyof typeof numbers => Object.hasOwn(numbers, code)

/** At which places a value of the type may begin: at multiples of this. */
function alignment(code: string): number {
  if (isNumber(code)) return numbers[code].size
  // What is left for 4 are booleans, texts, object paths and lists, each of which begins with a
  // number of four bytes or is one.
  if ('xt({'.includes(code)) return 8
  return 'gv'.includes(code) ? 1 : 4
}

/** Parts a signature into the types that follow each other in it. */
function typesOf(signature: string): string[] {
  // For example, `sa{sv}(ii)` gives `s`, `a{sv}` and `(ii)`.
  const types: string[] = []
  let start = 0
  let depth = 0
  for (const [index, code] of Array.from(signature).entries()) {
    if (code === '(' || code === '{') depth++
    if (code === ')' || code === '}') depth--
    // Inside brackets no type ends, and an `a` is only the beginning of one: it stays with the
    // type that follows.
    if (depth > 0 || code === 'a') continue
    types.push(signature.slice(start, index + 1))
    start = index + 1
  }
  return types
}

/**
 * Places are counted from the start of the result, so it has to be put at a multiple of 8 in
 * whatever holds it.
 */
export function encode(signature: string, values: readonly BusValue[]): Buffer {
  const writer = new Writer()
  writer.writeAll(signature, values)
  return Buffer.concat(writer.parts)
}

/**
 * The bytes have to begin at a multiple of 8 of their message. Those beyond the signature are not
 * looked at, so a header can be read from a whole message.
 */
export function decode(signature: string, bytes: Buffer): BusValue[] {
  return new Reader(bytes).readAll(signature)
}

class Writer {
  readonly parts: Buffer[] = []
  /**
   * The bytes in `parts` so far. Padding is reckoned from it, so all output goes through `#add`.
   */
  #length = 0

  writeAll(signature: string, values: readonly BusValue[]): void {
    for (const [index, type] of typesOf(signature).entries()) {
      const value = values[index]
      // Too many values raise no error: those beyond the signature are left out.
      if (value === undefined) throw new TypeError(`Too few values for ${signature}`)
      this.#write(type, value)
    }
  }

  #write(type: string, value: BusValue): void {
    const code = type.charAt(0)
    this.#align(alignment(code))
    if (isNumber(code)) this.#number(code, Number(value))
    else if (code === 'b') this.#number('u', value === true ? 1 : 0)
    else if (typeof value === 'string' && 'sog'.includes(code)) this.#text(code === 'g' ? 'y' : 'u', value)
    else if (Array.isArray(value) && code === 'a') this.#list(type.slice(1), value)
    else if (Array.isArray(value) && '({'.includes(code)) this.writeAll(type.slice(1, -1), value)
    else if (typeof value === 'object' && 'type' in value && code === 'v') {
      // The type goes first, with a length of one byte, since a reader needs it to understand the
      // value.
      this.#text('y', value.type)
      this.#write(value.type, value.value)
    } else throw new TypeError(`No value of type ${type}`)
  }

  /**
   * The length is known only after the items, so a zero holds its place. Padding before the first
   * item is written even for an empty list but not counted: an empty `a{sv}` at the start takes 8
   * bytes, four for the length 0 and four of padding.
   */
  #list(type: string, items: readonly BusValue[]): void {
    const length = this.#number('u', 0)
    this.#align(alignment(type.charAt(0)))
    const start = this.#length
    for (const item of items) this.#write(type, item)
    // `length` is the very buffer that stands in `parts`, so this changes the output.
    length.writeUInt32LE(this.#length - start)
  }

  #text(length: 'y' | 'u', text: string): void {
    const bytes = Buffer.from(`${text}\0`)
    // Counts bytes, not characters, and leaves out the closing zero: `é` has length 2 and takes
    // three bytes after it. With `y` a text of more than 255 bytes throws.
    this.#number(length, bytes.length - 1)
    this.#add(bytes)
  }

  #number(code: keyof typeof numbers, value: number): Buffer {
    const bytes = Buffer.alloc(numbers[code].size)
    bytes[numbers[code].write](value)
    return this.#add(bytes)
  }

  #align(size: number): void {
    // At length 5 and size 4 one byte is over, so three zeros follow.
    const over = this.#length % size
    if (over > 0) this.#add(Buffer.alloc(size - over))
  }

  #add(bytes: Buffer): Buffer {
    this.parts.push(bytes)
    this.#length += bytes.length
    return bytes
  }
}

/**
 * Mirrors the writer. All methods move one offset, so values must be read in exactly the order of
 * their types.
 */
class Reader {
  readonly #bytes: Buffer
  #offset = 0

  constructor(bytes: Buffer) {
    this.#bytes = bytes
  }

  readAll(signature: string): BusValue[] {
    return typesOf(signature).map((type) => this.#read(type))
  }

  #read(type: string): BusValue {
    const code = type.charAt(0)
    this.#align(alignment(code))
    if (isNumber(code)) return this.#number(code)
    switch (code) {
      // Gives a plain number, exact up to 2 ** 53, as a bus value can't be a bigint.
      case 'x': return Number(this.#bytes.readBigInt64LE(this.#skip(8)))
      case 't': return Number(this.#bytes.readBigUInt64LE(this.#skip(8)))
      case 'b': return this.#number('u') === 1
      case 's':
      case 'o': return this.#text('u')
      case 'g': return this.#text('y')
      case 'a': return this.#list(type.slice(1))
      case '(':
      case '{': return this.readAll(type.slice(1, -1))
      case 'v': {
        const own = this.#text('y')
        return { type: own, value: this.#read(own) }
      }
      default: throw new TypeError(`Unknown type ${type}`)
    }
  }

  #list(type: string): BusValue[] {
    const length = this.#number('u')
    this.#align(alignment(type.charAt(0)))
    // The length is in bytes, not items, and counts from behind the padding.
    const end = this.#offset + length
    const items: BusValue[] = []
    while (this.#offset < end) items.push(this.#read(type))
    return items
  }

  #text(length: 'y' | 'u'): string {
    const size = this.#number(length)
    // Passes over the closing zero too, which `size` doesn't count.
    const start = this.#skip(size + 1)
    return this.#bytes.toString('utf8', start, start + size)
  }

  #number(code: keyof typeof numbers): number {
    const { size, read } = numbers[code]
    return this.#bytes[read](this.#skip(size))
  }

  #align(size: number): void {
    // Offset 5 with size 4 becomes 8, while 8 stays.
    this.#offset = Math.ceil(this.#offset / size) * size
  }

  /** Gives where the bytes begin that are passed over. */
  #skip(size: number): number {
    const start = this.#offset
    this.#offset += size
    return start
  }
}
