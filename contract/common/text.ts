/** C0 and DEL; the C1 range passes. */
const CONTROL_CHARACTERS = /[^\P{Cc}\x80-\x9F]/u

/** True for text on one line, without tabs or other control characters. */
export const plainText = (value: string): boolean => !CONTROL_CHARACTERS.test(value)

/** The beginning of a text, at most so long, which never ends in half a character. */
export const cutText = (text: string, length: number): string =>
  text.length > length ? text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '') : text
