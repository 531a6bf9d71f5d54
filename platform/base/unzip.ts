import { unzipSync } from 'fflate'

/** One file of a zip, or nothing where there is none. Fails for a damaged zip, and for a file that is larger than allowed. */
export function readZipEntry(zip: Uint8Array, path: string, maxBytes: number): Uint8Array | undefined {
  const files = unzipSync(zip, {
    filter: ({ name, originalSize }) => {
      if (name !== path) return false
      if (originalSize > maxBytes) throw new RangeError('The file in the zip is too large')
      return true
    },
  })
  return files[path]
}
