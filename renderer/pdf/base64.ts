/**
 * Turns base64 text into bytes and a blob back into base64, where the text after the first comma
 * of a data address is kept: "data:image/png;base64,AAAA" gives "AAAA".
 */
export const fromBase64 = (text: string): Uint8Array<ArrayBuffer> => Uint8Array.from(atob(text), (character) => character.charCodeAt(0))

export async function toBase64(blob: Blob): Promise<string> {
  const { promise, resolve, reject } = Promise.withResolvers<string>()
  const reader = new FileReader()
  reader.addEventListener('load', () => resolve(typeof reader.result === 'string' ? reader.result : ''))
  reader.addEventListener('error', () => reject(reader.error))
  reader.readAsDataURL(blob)
  const address = await promise
  return address.slice(address.indexOf(',') + 1)
}
