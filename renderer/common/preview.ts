const MAX_LENGTH = 120

/** Each mark that Markdown writes, and what is left of it in a line of plain text. */
const marks: readonly (readonly [mark: RegExp, rest: string])[] = [
  [/^\s*(?:`{3,}|~{3,}).*$/gm, ''],
  [/!?\[([^\]\n]*)\]\([^)\n]*\)/g, '$1'],
  [/`+([^`]+)`+/g, '$1'],
  [/^ {0,3}(?:#{1,6}\s+|>\s*|[-+*]\s+|\d+[.)]\s+)/gm, ''],
  [/(\*{1,3}|~~)(?=\S)(.*?\S)\1/g, '$2'],
  [/(?<![\p{L}\p{N}_])(_{1,3})(?=\S)(.*?\S)\1(?![\p{L}\p{N}_])/gu, '$2'],
  [/\s+/g, ' '],
]

/** A message as one plain line. */
export function messagePreview(markdown: string): string {
  // A line needs no more than the beginning, however long the message is.
  const start = markdown.slice(0, MAX_LENGTH * 20)
  const text = marks.reduce((line, [mark, rest]) => line.replace(mark, rest), start).trim()
  const characters = Array.from(text)
  return characters.length > MAX_LENGTH ? `${characters.slice(0, MAX_LENGTH - 1).join('')}…` : text
}

/** The text before the first sentence ends. */
export const firstSentence = (text: string): string => text.split(/[。！？]|[.!?](?=\s|$)/, 1)[0] ?? text
