import { randomBytes } from 'node:crypto'
import sharp from 'sharp'
import { expect, test } from 'vitest'

import { imageType } from './imageType.ts'
import { scalePicture, toPng } from './picture.ts'

test('a picture that is too large becomes one of the same shape that isn\'t', async () => {
  const [width, height] = [3000, 1500]
  const png = await sharp(randomBytes(width * height * 3), { raw: { width, height, channels: 3 } }).png().toBuffer()
  const scaled = await scalePicture(png, 300_000)
  expect(scaled && imageType(scaled.bytes)).toBe(scaled?.mediaType)
  expect(scaled?.bytes.length).toBeLessThan(300_000)
  const { width: across, height: down } = await sharp(scaled?.bytes).metadata()
  expect(across).toBe(2 * down)
  expect(await scalePicture(Buffer.from('no picture'), 300_000)).toBeUndefined()
})

test('a GIF becomes a PNG', async () => {
  const gif = await sharp({ create: { width: 3, height: 2, channels: 3, background: 'red' } }).gif().toBuffer()
  const png = await toPng(gif)
  expect(png && imageType(png.bytes)).toBe('image/png')
  expect(await toPng(gif.subarray(0, 20))).toBeUndefined()
})
