export const fromBase64 = (text: string): Uint8Array<ArrayBuffer> => Uint8Array.from(atob(text), (character) => character.charCodeAt(0))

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
