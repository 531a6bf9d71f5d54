/** A loop, as a function for each character takes seconds where a file is long. */
export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  const characters = atob(text)
  const bytes = new Uint8Array(characters.length)
  for (let index = 0; index < bytes.length; index++) bytes[index] = characters.charCodeAt(index)
  return bytes
}

export async function toBase64(blob: Blob): Promise<string> {
  const address = await toDataAddress(blob)
  return address.slice(address.indexOf(',') + 1)
}

/** The content as an address that an image can show. */
export function toDataAddress(blob: Blob): Promise<string> {
  const { promise, resolve, reject } = Promise.withResolvers<string>()
  const reader = new FileReader()
  reader.onload = () => resolve(typeof reader.result === 'string' ? reader.result : '')
  reader.onerror = () => reject(reader.error ?? new Error('Unreadable file'))
  reader.readAsDataURL(blob)
  return promise
}
