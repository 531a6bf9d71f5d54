/** Some neighbours of a list. */
export interface ListPiece<Item> {
  key: string
  items: readonly Item[]
}

const LENGTH = 16

/**
 * Cuts a list into pieces, always at the same rows, also when others come before them. A piece whose rows stay the same
 * stays the same object, and finding that out is all that a change elsewhere costs it.
 */
export function createCut<Item extends object>(): (items: readonly Item[], keyOf: (item: Item) => string) => ListPiece<Item>[] {
  const starts = new Set<string>()
  const known = new WeakMap<Item, ListPiece<Item>>()

  return (items, keyOf) => {
    const endsAt = (start: number, end: number): boolean => {
      const next = items[end]
      return !next || end - start === LENGTH || starts.has(keyOf(next))
    }
    const pieces: ListPiece<Item>[] = []
    for (let start = 0; start < items.length; start += pieces.at(-1)?.items.length ?? 1) {
      const first = items[start] as Item
      let piece = known.get(first)
      if (!piece?.items.every((item, index) => item === items[start + index]) || !endsAt(start, start + piece.items.length)) {
        let end = start + 1
        while (!endsAt(start, end)) end += 1
        piece = { key: keyOf(first), items: items.slice(start, end) }
        known.set(first, piece)
        starts.add(piece.key)
      }
      pieces.push(piece)
    }
    return pieces
  }
}
