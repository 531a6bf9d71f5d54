import type { AvatarColor } from '../../kit/tones.ts'

const LETTER_TONES = ['blue', 'teal', 'orange', 'violet', 'green', 'pink', 'amber'] as const satisfies readonly AvatarColor[]

/** One or two characters that stand for a name. */
export function monogram(name: string): string {
  const [word = '', nextWord] = name.split(/[\s._-]+/).filter(Boolean)
  const [first = '?', second = ''] = word
  if (!/[A-Za-z\d]/.test(first)) return first
  const capitals = name.match(/[A-Z]/g) ?? []
  const [next = ''] = nextWord ?? capitals[1] ?? second
  return `${first}${next}`.toUpperCase()
}

/** The same name has the same colour everywhere. */
export function letterTone(name: string): (typeof LETTER_TONES)[number] {
  let hash = 0
  for (const character of name) hash = (Math.imul(hash, 31) + (character.codePointAt(0) ?? 0)) >>> 0
  return LETTER_TONES[hash % LETTER_TONES.length] ?? 'blue'
}
