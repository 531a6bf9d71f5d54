/*
 * Makes pictures with sharp in memory and checks what comes back: size, shape and a media type
 * that fits the bytes, or undefined for what can't be decoded.
 */
import { randomBytes } from 'node:crypto'
import sharp from 'sharp'
import { expect, test } from 'vitest'

import { imageType } from './imageType.ts'
import { pictureForModels, scalePicture, toPng } from './picture.ts'

test('a picture that is too large becomes one of the same shape that isn\'t', async () => {
  const [width, height] = [3000, 1500]
  // Noise hardly compresses, so the PNG stays near its 13.5 million raw bytes and must be scaled.
  // Edges of 2000, 1000, 500 and 250 all keep the shape at exactly 2 to 1.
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

test('a picture goes to models as it is, unless they would refuse it', async () => {
  const make = (width: number) => sharp({ create: { width, height: 4, channels: 3, background: 'red' } }).png().toBuffer()
  const [small, long] = await Promise.all([make(30), make(9000)])
  expect(await pictureForModels(small, 'image/png', 10_000)).toEqual({ mediaType: 'image/png', bytes: small })
  // Its bytes are few, but 9000 is over the longest edge allowed of 8000, so it is scaled to 2000.
  expect((await sharp((await pictureForModels(long, 'image/png', 100_000))?.bytes).metadata()).width).toBe(2000)
  // The size can still be read from the start; only decoding the picture shows that its end is
  // gone.
  expect(await pictureForModels(small.subarray(0, -30), 'image/png', 10_000)).toBeUndefined()
})
