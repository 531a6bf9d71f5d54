/*
 * Exercises the redactor that masks secrets by name, on whole texts, on nested values and on
 * streams. Most stream tests part a text at each possible place and join what push and finish
 * return, because a secret may leak only at one particular cut. The last tests cover the limits: a
 * token that never ends, invalid names or values, and the budget for browser secrets.
 */
import { expect, it } from 'vitest'

import { withNamedRedaction } from './namedRedaction.ts'
import { createRedactor } from './redactor.ts'

const create = () => withNamedRedaction(createRedactor())
const handle = `«secret:h${'0a'.repeat(16)}»`

it('masks secrets by their names, overlapping ones together', () => {
  const redactor = create()
  redactor.addNamed('ZETA', 'abcdefgh')
  redactor.addNamed('ALPHA', 'efghijkl')
  redactor.add('anonymous-value')
  // The two secrets share "efgh", at 2 to 10 and 6 to 14 in the text, so they become one range
  // from 2 to 14 with both names in sorted order.
  expect(redactor.redact('x abcdefghijkl abcdefgh. anonymous-value')).toBe('x [密钥 ALPHA, ZETA] [密钥 ZETA]. [REDACTED]')
  // Keys are examined like values, which is how the unnamed secret is found here.
  expect(redactor.contains({ list: ['-abcdefgh-'], anonymousKey: { 'anonymous-value': 1 } })).toEqual(['REDACTED', 'ZETA'])
})

it.each(['a/b c+密', 'plain-secret'])('finds a browser secret in every spelling: %s', (value) => {
  const redactor = create()
  redactor.addNamed('BROWSER_SECRET', value, handle)
  const base64 = Buffer.from(value).toString('base64')
  const spellings = [
    value, JSON.stringify(value), JSON.stringify(value).replaceAll('/', '\\/'), base64, base64.replaceAll('=', ''), Buffer.from(value).toString('base64url'),
    encodeURIComponent(value), encodeURIComponent(value).toLowerCase(), encodeURIComponent(value).replaceAll('%20', '+'),
  ]
  for (const spelling of spellings) {
    // Quotes and padding may stay, as they belong to the spelling and give away nothing of the
    // value.
    expect(redactor.redact(`<${spelling}>`)).toMatch(/^<"?\[密钥 BROWSER_SECRET\]"?=*>$/)
    // Wherever it is parted, only the marker comes out.
    for (let cut = 1; cut < spelling.length; cut++) {
      const stream = redactor.stream()
      const text = stream.push(`<${spelling.slice(0, cut)}`) + stream.push(`${spelling.slice(cut)}>`) + stream.finish()
      expect(text).toMatch(/^<"?\[密钥 BROWSER_SECRET\]"?=*>$/)
    }
  }
  // A handle that was registered passes untouched. The unknown one stays too, but only because no
  // secret is found in it.
  expect(redactor.redact(`${handle} ${value} «secret:h${'ff'.repeat(16)}»`)).toBe(`${handle} [密钥 BROWSER_SECRET] «secret:h${'ff'.repeat(16)}»`)
})

it.each<[how: string, written: (value: string) => string]>([
  ['as it is', (value) => value],
  ['in Base64', (value) => Buffer.from(value).toString('base64')],
  ['in Base64 with more around it', (value) => Buffer.from(`user:${value}\n`).toString('base64')],
  ['in Base64 for addresses', (value) => Buffer.from(`x${value}`).toString('base64url')],
  ['in an address', encodeURIComponent],
  ['in an address, with small letters', (value) => encodeURIComponent(value).replaceAll(/%\w\w/g, (code) => code.toLowerCase())],
  ['in hexadecimal digits', (value) => Buffer.from(value).toString('hex')],
  ['with broken lines', (value) => value.replaceAll(/.{10}/g, '$&\n')],
  ['in Base64 with broken lines', (value) => Buffer.from(`${value}${value}`).toString('base64').replaceAll(/.{76}/g, '$&\r\n')],
])('masks a named secret %s, wherever its text is parted', (_, written) => {
  const redactor = create()
  const value = 'p4ss/w+rd?of=the-shop&much-longer-than-others'
  redactor.addNamed('SHOP_KEY', value)
  const text = `<${written(value)}>`
  // Base64 with neighbours leaves a few characters that mix bits of the secret with theirs, so up
  // to 19 characters may remain beside the markers.
  const isMasked = (result: string): boolean => result.includes('[密钥 SHOP_KEY]') && result.replaceAll('[密钥 SHOP_KEY]', '').length < 20
  expect(redactor.redact(text)).toSatisfy(isMasked)
  for (let cut = 1; cut < text.length; cut++) {
    const stream = redactor.stream()
    expect(stream.push(text.slice(0, cut)) + stream.push(text.slice(cut)) + stream.finish()).toSatisfy(isMasked)
  }
})

it('masks a secret that stands on thousands of lines without holding up everything else', () => {
  const redactor = create()
  redactor.addNamed('SHOP_KEY', 'p4ss-w0rd-of-the-shop')
  // The line breaks make the redactor search a copy without white space as well, and map each of
  // the 5000 hits back to the text. That map has to be built once per text, not once per hit.
  // Slowness would show only as a timeout.
  expect(redactor.redact('p4ss-w0rd-of-the-shop\n'.repeat(5000))).toBe('[密钥 SHOP_KEY]\n'.repeat(5000))
})

it('lets no token through that comes character by character, and nothing else wait for long', () => {
  const token = `eyJ${'a'.repeat(20)}.eyJ${'b'.repeat(20)}.${'c'.repeat(20)}`
  const text = `Use sk-${'x1'.repeat(10)}, ${token}; not risk-management-overview-of-2024 or sk-short.`
  const stream = create().stream()
  let result = ''
  for (const character of text) result += stream.push(character)
  // A possible token is held back until a character that can't belong to it arrives, such as the
  // comma. "sk-short." could still grow when the text ends, so finish releases it, unmasked
  // because it is too short. In "risk-" the letter before "sk-" rules a token out, even though it
  // was passed on earlier.
  expect(result + stream.finish()).toBe('Use [REDACTED], [REDACTED]; not risk-management-overview-of-2024 or sk-short.')
  expect(create().stream().push('An ordinary sentence. ')).toBe('An ordinary sentence. ')
})

it('gives up a text in which a token never ends', () => {
  const stream = create().stream()
  // The held part is 70,003 characters long, above the limit of 65,536, so one marker replaces it
  // and the stream gives nothing from then on.
  expect(stream.push(`before sk-${'x'.repeat(70_000)}`)).toBe('before [REDACTED]')
  expect([stream.push('after'), stream.finish()]).toEqual(['', ''])
})

it('refuses what it can\'t learn, and more of the browser than it could look for', () => {
  const redactor = create()
  for (const [name, value] of [['lower', 'value'], ['NAME', ''], ['NAME', 'a\0b']] as const) {
    expect(() => redactor.addNamed(name, value)).toThrow('Invalid named secret')
  }
  expect(() => redactor.addNamed('OTHER', 'value', handle)).toThrow('redaction_budget_exceeded')
  // The cost is six times the length of all spellings together; the plain value alone makes
  // 6,000,000, more than the 4,194,304 allowed.
  expect(() => redactor.addNamed('BROWSER_SECRET', 'x'.repeat(1_000_000))).toThrow('redaction_budget_exceeded')
  for (let count = 0; count < 256; count++) redactor.addNamed('BROWSER_SECRET', `value-${count}`)
  // A value that is already known costs nothing, so it is accepted even when all 256 places are
  // taken.
  redactor.addNamed('BROWSER_SECRET', 'value-0')
  expect(() => redactor.addNamed('BROWSER_SECRET', 'one-more')).toThrow('redaction_budget_exceeded')
  // The refusal comes before the value is registered, so nothing masks it: a caller must not go on
  // as if it were.
  expect(redactor.redact('one-more')).toBe('one-more')
})
