import { keyPrefixes } from '#contract/secrets/credential.ts'

import { keyPattern, openKeyPattern, type Redactor, writtenForms } from './redactor.ts'

export interface NamedRedactor extends Redactor {
  /**
   * Learns a secret that is masked by its name. One of the Bot browser is also found in the spellings that pages and
   * requests give it, and may come with the handle that the browser shows in its place.
   */
  addNamed(name: string, value: string, browserHandle?: string): void
  /** The names of the secrets anywhere in a value, with "REDACTED" for those without one. */
  contains(value: unknown): string[]
  /** Masks a text that comes in pieces, also where a secret is parted between two of them. */
  stream(): RedactedStream
}

export interface RedactedStream {
  /** Gives what of the text so far is safe to pass on. */
  push(text: string): string
  finish(): string
}

export class NamedRedactionBudgetError extends Error {
  override readonly name = 'NamedRedactionBudgetError'
  readonly code = 'redaction_budget_exceeded'

  constructor() {
    super('redaction_budget_exceeded')
  }
}

const BROWSER_SECRET = 'BROWSER_SECRET'
const MAX_BROWSER_SECRETS = 256
const MAX_BROWSER_BYTES = 4 * 1024 * 1024
const BYTES_PER_CHARACTER = 6
const MIN_UNNAMED_LENGTH = 8
const MAX_HELD_BACK = 65_536
/** Many programs break long lines. So much of a secret is none by chance, also with breaks in it. */
const MIN_BROKEN_LENGTH = 12
const MIN_BROKEN_START = 8
const HANDLE = /«secret:h[0-9a-f]{32}»/g

interface Form {
  readonly names: Set<string>
  /** Helps to find the form's beginning at the end of a text. */
  readonly prefixes: readonly number[]
  /** The same for a text whose lines were broken in the middle of it, unless it is so short that this could be chance. */
  readonly unbroken: { readonly text: string; readonly prefixes: readonly number[] } | undefined
}

interface Range {
  readonly start: number
  readonly end: number
  readonly names: readonly string[]
}

/** Teaches a redactor to mask secrets by their names. */
export function withNamedRedaction(base: Redactor): NamedRedactor {
  /** By the text to look for. */
  const forms = new Map<string, Form>()
  const browserValues = new Set<string>()
  const browserHandles = new Set<string>()
  let browserBytes = 0

  function register(value: string, name?: string): void {
    const texts = name === BROWSER_SECRET ? browserSpellings(value) : writtenForms(value)
    for (const text of new Set([...texts, ...texts.map(normalEscapes)])) {
      const form = forms.get(text) ?? { names: new Set(), prefixes: prefixTable(text), unbroken: unbrokenForm(text) }
      forms.set(text, form)
      if (name !== undefined) form.names.add(name)
    }
  }

  function rangesIn(text: string): Range[] {
    const found: Range[] = Array.from(text.matchAll(keyPattern), ({ index, 0: { length } }) => ({ start: index, end: index + length, names: [] }))
    for (const view of viewsOf(text)) {
      for (const [wanted, { names }] of forms) {
        for (let start = view.indexOf(wanted); start >= 0; start = view.indexOf(wanted, start + 1)) {
          found.push({ start, end: start + wanted.length, names: [...names] })
        }
      }
    }
    const unbroken = withoutSpace(text)
    let positions: readonly number[] | undefined
    for (const { names, unbroken: wanted } of unbroken === text ? [] : forms.values()) {
      for (let start = wanted ? unbroken.indexOf(wanted.text) : -1; wanted && start >= 0; start = unbroken.indexOf(wanted.text, start + 1)) {
        positions ??= positionsIn(text)
        found.push({ start: positions[start] ?? 0, end: (positions[start + wanted.text.length - 1] ?? 0) + 1, names: [...names] })
      }
    }
    return merged(found)
  }

  function redactPart(text: string): string {
    let result = ''
    let end = 0
    for (const range of rangesIn(text)) {
      result += base.redact(text.slice(end, range.start)) + markerOf(range.names)
      end = range.end
    }
    return result + base.redact(text.slice(end))
  }

  function redact(text: string): string {
    let result = ''
    let end = 0
    for (const { index, 0: handle } of text.matchAll(HANDLE)) {
      if (!browserHandles.has(handle)) continue
      result += redactPart(text.slice(end, index)) + handle
      end = index + handle.length
    }
    return result + redactPart(text.slice(end))
  }

  /** How much of the end may be the beginning of a secret. */
  function heldBack(text: string): number {
    let length = startOfKey(text)
    for (const view of viewsOf(text)) {
      for (const [wanted, { prefixes }] of forms) length = Math.max(length, commonEnd(view, wanted, prefixes))
    }
    const unbroken = withoutSpace(text)
    if (unbroken === text) return length
    const begun = Math.max(0, ...Array.from(forms.values(), ({ unbroken: wanted }) => (wanted ? commonEnd(unbroken, wanted.text, wanted.prefixes) : 0)))
    if (begun >= MIN_BROKEN_START) length = Math.max(length, text.length - (positionsIn(text)[unbroken.length - begun] ?? 0))
    return length
  }

  return {
    add(value) {
      base.add(value)
      if (value.length >= MIN_UNNAMED_LENGTH) register(value)
    },

    addNamed(name, value, handle) {
      if (handle !== undefined) {
        const isHandle = new RegExp(`^${HANDLE.source}$`).test(handle)
        const isFull = !browserHandles.has(handle) && browserHandles.size >= MAX_BROWSER_SECRETS
        if (name !== BROWSER_SECRET || !isHandle || isFull) throw new NamedRedactionBudgetError()
      }
      if (!/^[A-Z][A-Z0-9_]{0,63}$/.test(name) || value === '' || value.includes('\0')) throw new TypeError('Invalid named secret')
      if (name === BROWSER_SECRET && !browserValues.has(value)) {
        const cost = BYTES_PER_CHARACTER * browserSpellings(value).reduce((sum, { length }) => sum + length, 0)
        if (browserValues.size >= MAX_BROWSER_SECRETS || browserBytes + cost > MAX_BROWSER_BYTES) throw new NamedRedactionBudgetError()
        browserValues.add(value)
        browserBytes += cost
      }
      register(value, name)
      if (handle !== undefined) browserHandles.add(handle)
    },

    redact,

    contains(value) {
      const names = new Set<string>()
      const examine = (part: unknown): void => {
        if (typeof part === 'string') {
          const text = part.replaceAll(HANDLE, (handle) => (browserHandles.has(handle) ? '' : handle))
          for (const range of rangesIn(text)) for (const name of range.names.length > 0 ? range.names : ['REDACTED']) names.add(name)
        } else if (Array.isArray(part)) {
          part.forEach(examine)
        } else if (typeof part === 'object' && part !== null) {
          Object.entries(part).forEach(examine)
        }
      }
      examine(value)
      return [...names].sort()
    },

    stream() {
      let pending = ''
      let before = ''
      let isSaturated = false
      /** Whether a token begins depends on the character before it, which has been passed on already. */
      const pass = (text: string): string => {
        const redacted = redact(before + text)
        const result = redacted.startsWith(before) ? redacted.slice(before.length) : redacted
        before = text.at(-1) ?? before
        return result
      }
      return {
        push(text) {
          if (isSaturated) return ''
          pending += text
          let cut = pending.length - heldBack(pending)
          const parted = rangesIn(pending).find(({ start, end }) => start < cut && end > cut)
          if (parted) cut = parted.start
          const safe = pass(pending.slice(0, cut))
          pending = pending.slice(cut)
          const longest = Math.max(...Array.from(forms.keys(), ({ length }) => length))
          if (pending.length <= Math.max(MAX_HELD_BACK, 2 * longest)) return safe
          // Nobody could tell any more where the secret ends.
          pending = ''
          isSaturated = true
          return `${safe}[REDACTED]`
        },
        finish() {
          const rest = pass(pending)
          pending = ''
          return rest
        },
      }
    },
  }
}

const markerOf = (names: readonly string[]): string => (names.length > 0 ? `[密钥 ${names.join(', ')}]` : '[REDACTED]')

const inJson = (value: string): string => JSON.stringify(value).slice(1, -1)

function browserSpellings(value: string): string[] {
  const bytes = Buffer.from(value)
  const base64 = bytes.toString('base64')
  const forms = [value, inJson(value), inJson(value).replaceAll('/', String.raw`\/`), base64, base64.replace(/=+$/, ''), bytes.toString('base64url')]
  if (value.isWellFormed()) forms.push(encodeURIComponent(value), encodeURIComponent(value).replaceAll('%20', '+'))
  return [...new Set(forms)]
}

/** Escapes like "%2f" and "%2F" mean the same, also while the second digit hasn't come yet. */
const normalEscapes = (text: string): string => text.replaceAll(/%[0-9a-f]{1,2}/gi, (escape) => escape.toUpperCase())

/** Texts of the same length in which a secret may stand. */
const viewsOf = (text: string): Set<string> => new Set([text, normalEscapes(text)])

const withoutSpace = (text: string): string => text.replaceAll(/\s+/g, '')

/** Where each character of `withoutSpace` stands in the text itself. */
const positionsIn = (text: string): number[] => Array.from(text.matchAll(/\S/g), ({ index }) => index)

function unbrokenForm(text: string): Form['unbroken'] {
  const unbroken = withoutSpace(text)
  return unbroken.length < MIN_BROKEN_LENGTH ? undefined : { text: unbroken, prefixes: prefixTable(unbroken) }
}

/** Joins ranges that overlap, and their names with them. */
function merged(ranges: Range[]): Range[] {
  const result: Range[] = []
  for (const range of ranges.sort((a, b) => a.start - b.start || b.end - a.end)) {
    const last = result.at(-1)
    if (!last || range.start >= last.end) {
      result.push({ ...range, names: range.names.toSorted() })
    } else {
      const names = [...new Set([...last.names, ...range.names])].sort()
      result[result.length - 1] = { start: last.start, end: Math.max(last.end, range.end), names }
    }
  }
  return result
}

/** The length of a token at the end that isn't over, or of what may become the beginning of one. */
function startOfKey(text: string): number {
  let length = openKeyPattern.exec(text)?.[0].length ?? 0
  for (const prefix of keyPrefixes) {
    for (let part = prefix.length - 1; part > length; part--) {
      if (text.endsWith(prefix.slice(0, part)) && !/\w/.test(text.at(-part - 1) ?? '')) length = part
    }
  }
  return length
}

/** For each character of a text: how many characters up to it are also the text's beginning. */
function prefixTable(text: string): number[] {
  const table = [0]
  let matched = 0
  for (let index = 1; index < text.length; index++) {
    while (matched > 0 && text[index] !== text[matched]) matched = table[matched - 1] ?? 0
    if (text[index] === text[matched]) matched++
    table.push(matched)
  }
  return table
}

/** How long an end of the text is that is the beginning of what is wanted, without being all of it. */
function commonEnd(text: string, wanted: string, table: readonly number[]): number {
  let matched = 0
  for (let index = Math.max(0, text.length - wanted.length + 1); index < text.length; index++) {
    while (matched > 0 && text[index] !== wanted[matched]) matched = table[matched - 1] ?? 0
    if (text[index] === wanted[matched]) matched++
  }
  return matched
}
