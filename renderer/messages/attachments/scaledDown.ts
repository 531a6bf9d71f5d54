import { toDataAddress } from '../../common/base64.ts'

/** As large as a preview is shown on a sharp screen. */
const MAX_SIDE = 640
const MAX_LENGTH = 256 * 1024

/** The same picture in few bytes; one that is small already stays as it is. */
export async function scaledDown(address: string): Promise<string> {
  if (address.length <= MAX_LENGTH) return address
  const whole = new Image()
  whole.src = address
  await whole.decode()
  const { naturalWidth: width, naturalHeight: height } = whole
  const scale = Math.min(1, MAX_SIDE / Math.max(width, height))
  const canvas = new OffscreenCanvas(Math.max(1, Math.round(width * scale)), Math.max(1, Math.round(height * scale)))
  canvas.getContext('2d')?.drawImage(whole, 0, 0, canvas.width, canvas.height)
  return toDataAddress(await canvas.convertToBlob({ type: 'image/webp', quality: 0.8 }))
}
