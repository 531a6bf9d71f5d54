/** The known value instead of its equal, so that whoever shows it sees no change. For what JSON can hold. */
export const keepEqual = <Value>(known: Value | undefined, next: Value): Value =>
  known !== undefined && isEqual(known, next) ? known : next

/** The list that came, with the known records in the place of their equals; the known list if that makes no difference. */
export function keepRecords<Item>(known: readonly Item[], next: readonly Item[], keyOf: (record: NoInfer<Item>) => string): readonly Item[] {
  const byKey = new Map(known.map((record) => [keyOf(record), record]))
  const kept = next.map((record) => keepEqual(byKey.get(keyOf(record)), record))
  return kept.length === known.length && kept.every((record, index) => record === known[index]) ? known : kept
}

function isEqual(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other || Array.isArray(one) !== Array.isArray(other)) return false
  // A field that is there without a value counts as missing.
  const [left, right] = [one, other].map((value) => new Map(Object.entries(value).filter(([, field]) => field !== undefined)))
  return left?.size === right?.size && [...(left ?? [])].every(([key, field]) => isEqual(field, right?.get(key)))
}
