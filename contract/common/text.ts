/** C0 and DEL; the C1 range passes. */
const CONTROL_CHARACTERS = /[^\P{Cc}\x80-\x9F]/u

/** True for text on one line, without tabs or other control characters. */
export const plainText = (value: string): boolean => !CONTROL_CHARACTERS.test(value)
