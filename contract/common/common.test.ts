/*
 * Pins down the edges of the shared schemas and text helpers. One table gives each schema values
 * it must accept and values it must refuse, and the tests after it cover an error message, control
 * characters and length counting.
 */
import { describe, expect, it } from 'vitest'
import * as z from 'zod'

import { AvatarImageSchema } from './avatar.ts'
import { noParams } from './entries.ts'
import { IdSchema } from './id.ts'
import { maxLength } from './maxLength.ts'
import { BotPageSchema, PageSchema } from './page.ts'
import { AbsolutePathSchema } from './path.ts'
import { plainText } from './text.ts'
import { CanonicalTimeSchema, date, datetime, datetimeWithOffset } from './time.ts'
import { download } from './url.ts'

const id = '1f0e9b5c-7a64-4f0e-8a3d-2b5c6d7e8f90'

/** A picture's first chunk is all that is looked at. */
function png(width: number, height: number, type = 'image/png'): string {
  // Four bytes, highest first, as PNG stores sizes; the upper two stay 0, so this holds only for
  // values below 65536.
  const size = (value: number) => String.fromCharCode(0, 0, value >> 8, value & 255)
  // These 49 bytes outlast the 33 that the schema decodes from its 44 base64 characters.
  const header = `\x89PNG\r\n\x1a\n\0\0\0\rIHDR${size(width)}${size(height)}\x08\x06\0\0\0${'\0'.repeat(20)}`
  return `data:${type};base64,${btoa(header)}`
}

const now = new Date().toISOString()

// Several refused values miss by one detail: the first bad id has version digit 1 instead of 4,
// and the long path has 32,769 characters, one too many. A height of 448 is 0x01C0, which shares
// its low byte with 192, so comparing that byte alone would let it through.
describe.each<[string, z.ZodType, readonly unknown[], readonly unknown[]]>([
  ['an id', IdSchema, [id, id.toUpperCase()], ['1f0e9b5c-7a64-1f0e-8a3d-2b5c6d7e8f90', id.replaceAll('-', ''), `${id}0`]],
  ['a moment', datetime, [now], ['2026-01-02T03:04:05+08:00', 'now', '2026-02-30T00:00:00Z']],
  ['a moment with an offset', datetimeWithOffset, [now, '2026-01-02T03:04:05+08:00'], ['2026-01-02T03:04:05']],
  ['a canonical moment', CanonicalTimeSchema, [now], ['2026-01-02T03:04:05Z', '2026-01-02T03:04:05.1Z', '2026-02-30T00:00:00.000Z', '']],
  ['a day', date, ['2024-02-29'], ['2023-02-29', '2024-2-9']],
  ['a page', PageSchema, [{}, { before: id, limit: 200 }], [{ limit: 0 }, { limit: 201 }, { limit: 1.5 }, { botId: id }]],
  ['a Bot’s page', BotPageSchema, [{ botId: id }], [{ other: 1 }]],
  ['no parameters', noParams, [undefined, {}], [null, { x: 1 }, []]],
  ['a path', AbsolutePathSchema, ['/', 'C:/a', 'c:\\a', '\\\\server\\share'], ['a', 'C:', '\\\\server', '/a\nb', `/${'a'.repeat(32_768)}`]],
  ['a link', download, ['https://example.org/a?b#c'], ['http://example.org', 'https://me@example.org', 'https://:x@example.org', 'file:///a']],
  ['an avatar', AvatarImageSchema, [png(192, 192)], [png(191, 192), png(192, 448), png(192, 192, 'image/jpeg'), 'data:image/png;base64,AAAA']],
])('%s', (_name, schema, valid, invalid) => {
  it.each(valid.map((value) => [value]))('may be %j', (value) => {
    expect(schema.safeParse(value).success).toBe(true)
  })
  it.each(invalid.map((value) => [value]))('is not %j', (value) => {
    expect(schema.safeParse(value).success).toBe(false)
  })
})

it('says why an avatar is refused', () => {
  expect(AvatarImageSchema.safeParse(png(64, 64)).error?.issues[0]?.message).toBe('Invalid normalized avatar')
})

it('tells plain text by its control characters', () => {
  expect(['', '文字', '\x85'].map(plainText)).toEqual([true, true, true])
  expect(['a\tb', '\n', '\0', '\x1f', '\x7f'].map(plainText)).toEqual([false, false, false, false, false])
})

// One emoji has length 2 and fits into 3; two have length 4 and do not, though they are only two
// characters.
it('measures a text by its length, in which an emoji counts twice', () => {
  expect(['😀', '😀😀'].map((text) => z.string().check(maxLength(3)).safeParse(text).success)).toEqual([true, false])
})
