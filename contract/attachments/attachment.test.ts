/*
 * Checks the limits on attachments from their base64 text to the stored record. Sizes are tested
 * at the exact limit and one byte above, so an error of one in the count shows up. File names are
 * tested both for what they may contain and for the type they imply, which has to agree with the
 * type that is sent.
 */
import { describe, expect, it, test } from 'vitest'

import { AttachmentInputSchema, AttachmentSchema, ThumbnailContentSchema } from './attachment.ts'
import { base64Bytes, base64Schema } from './base64.ts'
import { fileMime, mediaMime } from './fileTypes.ts'
import { FILE_LIMIT, IMAGE_LIMIT } from './limits.ts'

/**
 * Returns the messages of a refusal, or undefined when the value is accepted; an expected list
 * therefore also fails on a value that passes.
 */
const refusal = (schema: { safeParse(value: unknown): { error?: { issues: { message: string }[] } } }, value: unknown) =>
  schema.safeParse(value).error?.issues.map((issue) => issue.message)

const image = { kind: 'image', name: 'a.png', mimeType: 'image/png', data: 'AAAA' }
const file = { kind: 'file', name: 'notes.txt', mimeType: 'text/plain', data: '' }
/**
 * Gives base64 text that decodes to exactly this many bytes, which is what the limits count.
 */
const ofBytes = (count: number) => Buffer.alloc(count).toString('base64')

// Four characters hold three bytes, less one for each padding sign: "AA==" is 1 and "AAA=" is 2.
test('base64 data is counted in decoded bytes', () => {
  expect(['AA==', 'AAA=', 'AAAA'].map(base64Bytes)).toEqual([1, 2, 3])
  // Five characters are no multiple of four, so the length is refused before any size is reported.
  expect(refusal(base64Schema(4), 'AAAAA')).toEqual(['Invalid base64 length'])
  // Eight characters with one padding sign decode to 6 - 1 = 5 bytes, one more than the limit of
  // 4.
  expect(refusal(base64Schema(4), 'AAAAAAA=')).toEqual(['Attachment too large'])
  // Empty text, padding in the wrong place, too much padding and a space inside are all refused,
  // though three of the four have a length of four.
  for (const text of ['', 'A=AA', 'A===', 'AA A']) expect(base64Schema(4).safeParse(text).success, text).toBe(false)
  expect(base64Schema(IMAGE_LIMIT).safeParse(ofBytes(IMAGE_LIMIT)).success).toBe(true)
  expect(refusal(base64Schema(IMAGE_LIMIT), ofBytes(IMAGE_LIMIT + 1))).toEqual(['Attachment too large'])
})

describe('an attachment that a person sends', () => {
  it.each([
    image,
    { ...image, name: 'no-extension' },
    file,
    { ...file, name: 'Notes.MD', mimeType: 'text/markdown' },
    { ...file, name: 'clip.m4v', mimeType: 'video/mp4' },
    { ...file, name: 'drawing.svg', mimeType: 'image/svg+xml' },
  ])('is accepted: $kind $name as $mimeType', (attachment) => {
    expect(AttachmentInputSchema.safeParse(attachment).success).toBe(true)
  })

  // A type must match the name: "Notes.MD" passes as text/markdown above but not as text/plain.
  // Names that are a path, a dot folder, empty, too long or hold control or invisible characters
  // are refused.
  it.each([
    ['Unsupported file', { ...file, name: 'Notes.MD' }],
    ['Unsupported file', { ...file, name: 'archive.zip' }],
    ...['.', '..', 'a/b', 'a\\b', 'a\nb', 'a\u200Db', '', 'a'.repeat(256)].map((name) => ['Invalid attachment name', { ...image, name }]),
  ])('is refused with "%s": %j', (message, attachment) => {
    // Only the presence of the message is checked, since one bad name may raise more than one
    // issue.
    expect(refusal(AttachmentInputSchema, attachment)).toContain(message)
  })

  // An empty file is accepted above, an empty image is not. SVG is likewise accepted as a file but
  // refused as an image.
  it('needs data for an image, and a type that images may have', () => {
    expect(AttachmentInputSchema.safeParse({ ...image, data: '' }).success).toBe(false)
    expect(AttachmentInputSchema.safeParse({ ...image, name: 'a.svg', mimeType: 'image/svg+xml' }).success).toBe(false)
  })
})

test('file types come from the name', () => {
  // The ending is matched without regard to case. A bare "md" still has a type while a bare "mp4"
  // has none, and "constructor" guards against a lookup that finds an object's inherited members.
  const types = ['a.markdown', 'a.jsonl', 'A.PDF', 'A.MOV', 'a.png', 'a.zip', 'md', 'mp4', 'constructor'].map(fileMime)
  expect(types).toEqual([
    'text/plain', 'text/plain', 'application/pdf', 'video/quicktime', undefined, undefined, 'text/markdown', undefined, undefined,
  ])
  expect(mediaMime('mp4')).toBeUndefined()
})

test('stored records keep the limits', () => {
  const stored = { id: crypto.randomUUID(), kind: 'file', name: 'a.txt', mimeType: 'text/plain', size: FILE_LIMIT }
  expect(AttachmentSchema.safeParse(stored).success).toBe(true)
  expect(AttachmentSchema.safeParse({ ...stored, size: FILE_LIMIT + 1 }).success).toBe(false)
  // One byte above 64 KiB is too much for a thumbnail.
  expect(ThumbnailContentSchema.safeParse({ type: 'image', data: ofBytes(64 * 1024 + 1), mimeType: 'image/png' }).success).toBe(false)
})
