/**
 * What a program does with its arguments. `operands` has a letter for each place, of which the one before "*" is repeated:
 * "r" reads the file, "w" writes it, "d" removes it, "-" is no file. `options` lists all that are known: "=" behind one
 * means that a value follows, "<" a file that is read, ">" one that is written.
 */
export interface Usage {
  readonly operands: string
  readonly options: string
  readonly isReadonly: boolean
}

export interface Operand {
  readonly kind: 'read' | 'write' | 'delete' | 'other'
  /** Position among the arguments. */
  readonly index: number
  /** Where the file's name begins in the argument. */
  readonly start: number
}

export interface ReadOptions {
  readonly operands: readonly Operand[]
  /** Every option that was given, without its value. */
  readonly given: ReadonlySet<string>
  readonly unknown: readonly string[]
}

const KINDS: Record<string, Operand['kind']> = { r: 'read', w: 'write', d: 'delete', '<': 'read', '>': 'write' }

export function readOptions(args: readonly string[], { operands: places, options }: Usage): ReadOptions {
  const known = knownOptions(options)
  const operands: Operand[] = []
  const given = new Set<string>()
  const unknown: string[] = []
  const free: number[] = []
  const add = (letter: string, index: number, start = 0): void => void operands.push({ kind: KINDS[letter] ?? 'other', index, start })
  let areOptionsOver = false
  for (let index = 0; index < args.length; index++) {
    const arg = args[index] ?? ''
    if (areOptionsOver || arg === '-' || !arg.startsWith('-')) {
      free.push(index)
    } else if (arg === '--') {
      areOptionsOver = true
    } else if (/^-\d+$/.test(arg) && known.has('-#')) {
      given.add('-#')
    } else if (arg.startsWith('--') || known.has(arg)) {
      const [name = ''] = arg.split('=', 1)
      const value = known.get(name)
      given.add(name)
      if (value === undefined) unknown.push(name)
      else if (value !== '' && name === arg) add(value, ++index)
      else if (value !== '') add(value, index, name.length + 1)
    } else {
      // Several letters in one, of which the last may have its value right behind it.
      for (let at = 1; at < arg.length; at++) {
        const name = `-${arg[at]}`
        const value = known.get(name)
        given.add(name)
        if (value === undefined) unknown.push(name)
        if (value === undefined || value === '') continue
        if (at + 1 < arg.length) add(value, index, at + 1)
        else add(value, ++index)
        break
      }
    }
  }
  free.forEach((index, place) => add(placeOf(places, place, free.length), index))
  return { operands, given, unknown }
}

/** The letter for one of so many operands; those after the repeated one count from the end. */
function placeOf(places: string, place: number, count: number): string {
  const star = places.indexOf('*')
  if (star < 0) return places[place] ?? '-'
  const before = places.slice(0, star - 1)
  const after = places.slice(star + 1)
  if (place < before.length) return before[place] ?? '-'
  const fromEnd = place - (count - after.length)
  return (fromEnd >= 0 ? after[fromEnd] : places[star - 1]) ?? '-'
}

const read = new Map<string, Map<string, string>>()

/** The options by name, with the letter for their value. Short ones without values stand together, as in "-abc". */
function knownOptions(text: string): Map<string, string> {
  let options = read.get(text)
  if (options) return options
  options = new Map([['--help', ''], ['--version', '']])
  for (const entry of text.split(/\s+/).filter(Boolean)) {
    const [, name = '', value = ''] = /^(.*?)([=<>]?)$/.exec(entry) ?? []
    if (name.startsWith('--') || value !== '' || entry === '-#') options.set(name, value)
    else for (const letter of name.slice(1)) options.set(`-${letter}`, '')
  }
  read.set(text, options)
  return options
}
