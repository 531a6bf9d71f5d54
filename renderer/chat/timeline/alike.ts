/** The records that came, with the known ones in the place of those that hold the same: whoever shows them sees no change. */
export function keepAlike<Item extends object>(known: ReadonlyMap<string, Item>, next: ReadonlyMap<string, Item>): Map<string, Item> {
  return new Map(
    Array.from(next, ([key, item]) => {
      const before = known.get(key)
      return [key, before && isAlike(before, item) ? before : item]
    }),
  )
}

/** Whether two records, made in one place, hold the same values. Lists are compared by what is in them. */
function isAlike(one: object, other: object): boolean {
  const values: unknown[] = Object.values(other)
  return Object.values(one).every((value, index) => isSame(value, values[index]))
}

const isSame = (one: unknown, other: unknown): boolean =>
  Object.is(one, other) ||
  (Array.isArray(one) && Array.isArray(other) && one.length === other.length && one.every((item, index) => Object.is(item, other[index])))
