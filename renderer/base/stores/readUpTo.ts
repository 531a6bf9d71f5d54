const MAX_PAGE = 200

/** Reads pages until that many are there, or there are no more. */
export async function readUpTo<Item>(wanted: number, read: (last: Item | undefined, limit: number) => Promise<Item[]>): Promise<Item[]> {
  const all: Item[] = []
  for (;;) {
    const limit = Math.min(wanted - all.length, MAX_PAGE)
    const page = await read(all.at(-1), limit)
    all.push(...page)
    if (page.length < limit || all.length >= wanted) return all
  }
}
