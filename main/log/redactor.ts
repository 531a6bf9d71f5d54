import { keyPrefixes } from '#contract/secrets/credential.ts'
import { literal } from '#platform/base/literal.ts'

/** Masks secrets in texts that leave the process's hands: log lines, notifications, what a model or a page is shown. */
export interface Redactor {
  /** Learns a secret; it is masked from the next text on. */
  add(value: string): void
  redact(text: string): string
}

const keyStart = `(?<!\\w)(?:${keyPrefixes.map(literal).join('|')})`

/** A credential-looking token. The dotted parts are those of a signed web token. */
export const keyPattern = new RegExp(`${keyStart}[\\w-]{16,}(?:\\.[\\w-]+)*`, 'g')

/** The end of a text in which such a token may go on. */
export const openKeyPattern = new RegExp(`${keyStart}[\\w.-]*$`)

/** Masking shorter values would destroy ordinary texts and still hide nothing. */
const MIN_SECRET_LENGTH = 4
const MIN_ENCODED_LENGTH = 10

export function createRedactor(): Redactor {
  const forms = new Set<string>()
  let pattern = keyPattern
  return {
    add(value) {
      if (value.length < MIN_SECRET_LENGTH || forms.has(value)) return
      for (const form of writtenForms(value)) forms.add(form)
      // The longest comes first, so that no secret hides the rest of one that begins with it.
      const known = [...forms].sort((a, b) => b.length - a.length).map(literal)
      pattern = new RegExp([...known, keyPattern.source].join('|'), 'g')
    },
    redact: (text) => text.replaceAll(pattern, '[REDACTED]'),
  }
}

/** A secret as texts, addresses, headers and dumps hold it. */
export function writtenForms(value: string): string[] {
  const percent = encodeURIComponent(value.toWellFormed())
  const escaped = percent.replaceAll(/%\w\w/g, (code) => code.toLowerCase())
  const hex = Buffer.from(value).toString('hex')
  return [value, JSON.stringify(value).slice(1, -1), percent, escaped, ...base64Forms(value), ...(hex.length < MIN_ENCODED_LENGTH ? [] : [hex])]
}

/** In the middle of a longer text, Base64 begins a value at one of three places; only what no neighbour changes is known. */
function base64Forms(value: string): string[] {
  const bytes = Buffer.from(value)
  return [0, 1, 2].flatMap((shift) => {
    const text = Buffer.concat([Buffer.alloc(shift), bytes]).toString('base64')
    const known = text.slice(Math.ceil((shift * 8) / 6), Math.floor(((shift + bytes.length) * 8) / 6))
    return known.length < MIN_ENCODED_LENGTH ? [] : [known, known.replaceAll('+', '-').replaceAll('/', '_')]
  })
}
