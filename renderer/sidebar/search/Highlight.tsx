/** A text with every place marked that a search found. */
export function Highlight({ text, query }: { text: string; query: string }) {
  if (!query) return text
  const found = new RegExp(`(${query.replaceAll(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`)})`, 'iu')
  // Every second piece is a match.
  return text.split(found).map((piece, index) => (index % 2 === 1 ? <mark key={index}>{piece}</mark> : piece))
}
