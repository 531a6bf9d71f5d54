/*
 * Brings the arguments of a tool call into one form and gives values a text by which they can be
 * compared. Arguments given as text are parsed; those given as an object are first checked for
 * anything JSON would silently alter, then copied through JSON. Either way a record comes out or
 * an error that names the context.
 */
import { isFields } from './boundResult.ts'

type Json = Record<string, unknown>

/** The same text for all values that differ only in the order of their keys. */
export function stableStringify(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(stableStringify).join(',')}]`
  // JSON has no text for undefined, so it reads the same as null here.
  if (!isFields(value)) return JSON.stringify(value) ?? 'null'
  const fields = Object.keys(value).sort().map((key) => `${JSON.stringify(key)}:${stableStringify(value[key])}`)
  return `{${fields.join(',')}}`
}

/** The arguments of a call as a record of its own, whatever form they came in. */
export function normalizeToolArguments(given: unknown, context = 'tool arguments'): Json {
  if (given === undefined || given === null) return {}
  // Parsed text needs no further check, as JSON can't hold what the check refuses.
  if (typeof given === 'string') return given.trim() === '' ? {} : recordOf(parse(given.trim(), context), context)
  const record = recordOf(given, context)
  // Has to come before the copy, which would turn Infinity into null and drop undefined fields
  // without an error.
  assertJsonSerializable(record, context)
  try {
    // The copy shares nothing with the given object, so later changes to one don't reach the
    // other.
    return recordOf(JSON.parse(JSON.stringify(record)), context)
  } catch (error) {
    throw new Error(`${context}: value is not JSON-serializable: ${messageOf(error)}`, { cause: error })
  }
}

function parse(text: string, context: string): unknown {
  try {
    return JSON.parse(text)
  } catch (error) {
    throw new Error(`${context}: invalid args JSON (${messageOf(error)}); pass args as a JSON object, or as a valid JSON string encoding one`, { cause: error })
  }
}

function recordOf(value: unknown, context: string): Json {
  if (isFields(value) && !Array.isArray(value)) return value
  throw new Error(`${context}: expected a JSON object, got ${Array.isArray(value) ? 'array' : typeof value}`)
}

/** Fails at the first value that JSON would change or leave out without a word. */
export function assertJsonSerializable(value: unknown, context: string, path = ''): void {
  const refuse = (fault: string): never => {
    throw new Error(`${context}: value at ${path || 'root'} ${fault}`)
  }
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return
  if (typeof value === 'number') {
    if (!Number.isFinite(value)) refuse('is not a finite number')
    return
  }
  // `forEach` skips the holes of a sparse array; `Array.from` turns them into undefined, which is
  // then refused.
  if (Array.isArray(value)) return Array.from(value).forEach((item, index) => assertJsonSerializable(item, context, `${path}[${index}]`))
  if (!isFields(value)) return refuse('is not JSON-serializable')
  const prototype: unknown = Object.getPrototypeOf(value)
  // Refuses dates, maps and instances of classes, which JSON would change into something else.
  if (prototype !== null && prototype !== Object.prototype) refuse('is not a plain JSON object')
  if (Object.getOwnPropertySymbols(value).length > 0) refuse('has symbol keys')
  // The path grows on the way down: in { a: { b: [1, 2, Infinity] } } the fault is reported at
  // a.b[2].
  for (const [key, item] of Object.entries(value)) assertJsonSerializable(item, context, path ? `${path}.${key}` : key)
}

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))
