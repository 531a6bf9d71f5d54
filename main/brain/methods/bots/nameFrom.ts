const LONGEST_NAME = 24

/** A short name out of the first words of a description, for a Bot that the person did not name. */
export function nameFrom(description: string): string {
  const phrase = description.trim().split(/[\n.,;:!?。，；：！？]/u, 1)[0]?.trim() || 'Bot'
  if (phrase.length <= LONGEST_NAME) return phrase
  const cut = phrase.slice(0, LONGEST_NAME)
  const blank = cut.lastIndexOf(' ')
  // Chinese has no blanks to cut at; there only a character of two halves must stay whole.
  return blank > 0 ? cut.slice(0, blank) : cut.replace(/[\uD800-\uDBFF]$/, '')
}
