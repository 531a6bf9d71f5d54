/*
 * Checks which pictures of a tool result reach a model and which become a note, and when masked
 * text gets a note of its own. `shown` reduces each part to its media type or its text, so that
 * expectations read as plain lists.
 */
import { expect, test } from 'vitest'

import type { ModelApi } from '#platform/models/providers.ts'
import type { ImagePart } from '#platform/models/message.ts'

import { results as words } from '../../words/results.ts'
import { redactedToolText } from './index.ts'
import { toolResultImages } from './toolResultImages.ts'

/**
 * Base64 takes four characters for three bytes, so 9 megabytes are 12,582,912 characters; with the
 * default of 0 the data is empty.
 */
const image = (mediaType = 'image/png', megabytes = 0): ImagePart => ({ type: 'image', mediaType, data: 'A'.repeat(megabytes * 1024 * 1024 * 4 / 3) })
/** Of one pixel. */
const GIF: ImagePart = { type: 'image', mediaType: 'image/gif', data: 'R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7' }
const model = (readsImages = true, id = 'any', api: ModelApi = 'openai-completions') => ({ id, readsImages, provider: { api, baseUrl: '' } })
const shown = async (images: ImagePart[], of: ReturnType<typeof model>) => (await toolResultImages(images, of, new AbortController().signal)).map((part) => (part.type === 'text' ? part.text : part.mediaType))

test('a result shows as many pictures as a model can take, and says what it leaves out', async () => {
  expect(await shown(Array.from({ length: 7 }, () => image()), model())).toHaveLength(5)
  expect(await shown([image('image/tiff')], model())).toEqual([words.unknownFormat])
  expect(await shown([image()], model(false))).toEqual([words.noImages])
  // Two pictures fill 18 of the 20 megabytes. The third would make 27, so it becomes a note and
  // isn't counted, and the empty one after it still fits.
  expect(await shown([image('image/png', 9), image('image/png', 9), image('image/png', 9), image()], model())).toEqual(['image/png', 'image/png', words.tooManyImages, 'image/png'])
  for (const gemini of [model(true, 'my-Gemini-3'), model(true, 'any', 'google-generative-ai')]) {
    // A GIF without data can't be converted and becomes a note, while the one-pixel GIF below
    // arrives as a PNG.
    expect(await shown([image('image/gif'), image()], gemini)).toEqual([words.unknownFormat, 'image/png'])
    expect(await shown([GIF], gemini)).toEqual(['image/png'])
  }
})

test('a masked text says that it is masked, also when the original looks so', () => {
  const redact = (text: string) => text.replaceAll('hunter2', '[REDACTED]')
  expect(redactedToolText('plain', redact)).toBe('plain')
  // Only the first text holds something to mask; the other two stay as they are and get the note
  // because they look masked.
  for (const text of ['key hunter2', 'key [REDACTED]', 'key [密钥 GitHub]']) {
    expect(redactedToolText(text, redact)).toBe(`${redact(text)}\n${words.redacted}`)
  }
})
