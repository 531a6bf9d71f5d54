/*
 * Runs the real attachment converter in a shell and checks the pictures that come out. One shell
 * and one temporary folder serve all tests, set up before the first and removed after the last. To
 * look at pixels, `read` decodes the PNG by hand: it collects the compressed chunks, inflates them
 * and undoes the line filters with the help of `paeth`.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { inflateSync } from 'node:zlib'

import { afterAll, beforeAll, expect, test } from 'vitest'

import type { ImageContent } from '#contract/attachments/attachment.ts'
import { convert, type ConverterOptions } from '#main/host/attachments/converter.ts'
import { lockedPdf, scannedPdf } from '#main/host/attachments/fixtures/pdf.ts'
import { createShell, type RunningShell } from '#platform/shell/shell.ts'

let shell: RunningShell
let folder: string
let options: ConverterOptions
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'convert-'))
  shell = createShell({ name: 'Convert', version: '1', packaged: false, executable: '' })
  shell.app.setDataFolder(folder)
  // The signal belongs to a controller that nobody aborts, so no conversion is stopped from here.
  options = { shell, outputDir: join(import.meta.dirname, '..', 'dist', 'main'), closing: new AbortController().signal }
})
afterAll(async () => {
  // The shell has to end before its data folder is deleted, or it could still be using files in
  // there.
  await shell.dispose()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

const pdf = (document: Buffer) => convert({ kind: 'pdf', params: { data: document.toString('base64'), pages: 10 } }, options)

test.each(['JPXDecode', 'JBIG2Decode'] as const)('a page that was scanned as %s is drawn for the model', async (filter) => {
  const { images, totalPages } = await pdf(scannedPdf(filter))
  expect([images.length, totalPages]).toEqual([1, 1])
  const { width, height, brightness } = read(images[0]!)
  expect([width, height]).toEqual([200, 100])
  // The scan is dark on the left and bright on the right, so a blank or mirrored page fails here.
  expect([brightness(10, 50), brightness(190, 50)]).toEqual([0, 255])
}, 60_000)

test('a document with a password, and one that is none, fail for their own reasons', async () => {
  await expect(pdf(lockedPdf())).rejects.toThrow('attachment_password')
  await expect(pdf(Buffer.from('%PDF-1.7 no document'))).rejects.toThrow('attachment_conversion')
}, 60_000)

test('a picture is cut down to what models look at, and never enlarged', async () => {
  const [page] = (await pdf(scannedPdf('JPXDecode'))).images
  // A drawn page already has the form that the image conversion takes. At 200 by 100 it must come
  // back in the same size.
  const small = await convert({ kind: 'image', params: page! }, options)
  expect([small.width, small.height]).toEqual([200, 100])
  const thumbnail = await convert({ kind: 'thumbnail', params: { data: page!.data, png: false } }, options)
  expect(thumbnail.mimeType).toBe('image/jpeg')
}, 60_000)

/** Enough of the format for what a canvas writes: 8 bits for each of four channels. */
function read({ data }: ImageContent) {
  const png = Buffer.from(data, 'base64')
  // A PNG starts with 8 bytes of signature, then 4 of length and 4 of type for the header chunk,
  // so the width is at 16 and the height at 20.
  const [width, height] = [png.readUInt32BE(16), png.readUInt32BE(20)]
  const packed: Buffer[] = []
  // A chunk is its length, its type, the data and a checksum, 4 bytes each besides the data. With
  // 13 bytes of data the next chunk starts 25 further on.
  for (let place = 8; place < png.length; place += png.readUInt32BE(place) + 12) {
    if (png.toString('latin1', place + 4, place + 8) === 'IDAT') packed.push(png.subarray(place + 8, place + 8 + png.readUInt32BE(place)))
  }
  // The IDAT chunks are slices of one zlib stream and can't be inflated one by one.
  const raw = inflateSync(Buffer.concat(packed))
  const channels = png[25] === 6 ? 4 : 3
  const line = width * channels
  const pixels = Buffer.alloc(line * height)
  for (let y = 0; y < height; y++) {
    // Each line has one filter byte before its pixels, so lines lie `line + 1` apart in `raw` but
    // `line` apart in `pixels`.
    const filter = raw[y * (line + 1)]
    for (let x = 0; x < line; x++) {
      const left = x < channels ? 0 : pixels[y * line + x - channels]!
      const above = y === 0 ? 0 : pixels[(y - 1) * line + x]!
      const corner = y === 0 || x < channels ? 0 : pixels[(y - 1) * line + x - channels]!
      // The place in the list is the PNG filter number: none, left, above, average, Paeth.
      // Neighbours outside the picture count as 0.
      const guess = [0, left, above, (left + above) >> 1, paeth(left, above, corner)][filter ?? 0]!
      // The sum may pass 255. A Buffer keeps the low 8 bits, as PNG wants it: 200 + 100 is stored
      // as 44.
      pixels[y * line + x] = raw[y * (line + 1) + 1 + x]! + guess
    }
  }
  return { width, height, brightness: (x: number, y: number) => pixels[y * line + x * channels] }
}

function paeth(left: number, above: number, corner: number): number {
  // With left 10, above 20 and corner 15 the estimate is 15, the distances are 5, 5 and 0, and the
  // corner is chosen. On a tie left goes before above, and above before corner; another order
  // would decode wrong pixels.
  const distance = (value: number): number => Math.abs(left + above - corner - value)
  if (distance(left) <= distance(above) && distance(left) <= distance(corner)) return left
  return distance(above) <= distance(corner) ? above : corner
}
