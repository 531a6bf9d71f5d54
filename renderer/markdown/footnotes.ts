import type { FootnoteDefinition } from 'mdast'

import type { Block } from './parse.ts'

export interface Footnote {
  node: FootnoteDefinition
  /** The places that refer to it: "2", then "2-2" and so on. */
  marks: readonly string[]
}

/** Counts the footnotes in the order in which the text first refers to them; each block gets the marks in it, separated by spaces. */
export function numberFootnotes(blocks: readonly Block[]): { notes: readonly Footnote[]; marks: readonly string[] } {
  const notes = new Map<string, { node: FootnoteDefinition; number: number; marks: string[] }>()
  const definitions = new Map<string, FootnoteDefinition>()
  for (const { node } of blocks) {
    if (node.type === 'footnoteDefinition' && !definitions.has(node.identifier)) definitions.set(node.identifier, node)
  }
  const markOf = (id: string): string => {
    const node = definitions.get(id)
    if (!node) return '?'
    const note = notes.get(id) ?? { node, number: notes.size + 1, marks: [] }
    const mark = note.marks.length === 0 ? `${note.number}` : `${note.number}-${note.marks.length + 1}`
    note.marks.push(mark)
    notes.set(id, note)
    return mark
  }
  const marks = blocks.map(({ references }) => references.map(markOf).join(' '))
  return { notes: [...notes.values()], marks }
}
