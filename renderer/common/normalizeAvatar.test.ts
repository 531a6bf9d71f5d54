/*
 * Runs avatar normalising on real pictures drawn in the browser, and on files that must be refused
 * with a particular error code.
 */
import { expect, test } from 'vitest'

import { normalizeAvatar } from './normalizeAvatar.ts'

/**
 * Paints a blue square in the middle of a red ground. At 900 by 300 it covers x from 300 to 600,
 * exactly the part that should survive the crop.
 */
const picture = async (width: number, height: number): Promise<Blob> => {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  context.fillStyle = 'red'
  context.fillRect(0, 0, width, height)
  context.fillStyle = 'blue'
  context.fillRect((width - height) / 2, 0, height, height)
  return canvas.convertToBlob()
}
const { signal } = new AbortController()

test('a wide picture becomes its middle, small and square', async () => {
  const image = new Image()
  image.src = await normalizeAvatar(await picture(900, 300), signal)
  await image.decode()
  const context = new OffscreenCanvas(192, 192).getContext('2d')!
  context.drawImage(image, 0, 0)
  // Opposite corners, one pixel in, would show red if the crop were off centre or the picture
  // squeezed.
  const corners = [[1, 1], [190, 190]].map(([x = 0, y = 0]) => [...context.getImageData(x, y, 1, 1).data])
  expect([image.width, image.height, ...corners]).toEqual([192, 192, [0, 0, 255, 255], [0, 0, 255, 255]])
})

test.each([
  ['another kind of file', async () => new Blob(['<svg/>'], { type: 'image/svg+xml' }), 'avatar_image_invalid'],
  ['an empty file', async () => new Blob([], { type: 'image/png' }), 'avatar_image_invalid'],
  ['a picture that is far too wide', () => picture(8200, 2), 'avatar_image_dimensions'],
])('%s is refused', async (_name, make, reason) => {
  await expect(normalizeAvatar(await make(), signal)).rejects.toThrow(reason)
})
