import * as z from 'zod'


const PREFIX = 'data:image/png;base64,'
/** Covers the signature and the header chunk up to the picture's size. */
const HEADER_LENGTH = 44
const SIGNATURE = '\x89PNG\r\n\x1a\n'
const HEADER_CHUNK_192_BY_192 = 'IHDR\0\0\0\xC0\0\0\0\xC0'

/** A picture of a Bot or of the person, already cut and scaled to 192 by 192 pixels. */
export const AvatarImageSchema = z
  .string()
  .max(200_000, { abort: true })
  .refine(isNormalizedAvatar, 'Invalid normalized avatar')

function isNormalizedAvatar(text: string): boolean {
  if (!/^data:image\/png;base64,[A-Za-z0-9+/]+={0,2}$/.test(text)) return false
  try {
    const header = atob(text.slice(PREFIX.length, PREFIX.length + HEADER_LENGTH))
    return header.startsWith(SIGNATURE) && header.slice(12, 24) === HEADER_CHUNK_192_BY_192
  } catch {
    return false
  }
}
