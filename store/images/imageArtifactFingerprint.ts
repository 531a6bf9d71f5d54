/** The same text for equal values, in whatever order their members stand; an absent member counts as none. */
export const imageArtifactFingerprint = (value: unknown): string => JSON.stringify(value, withSortedMembers)

function withSortedMembers(_key: string, value: unknown): unknown {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return value
  return Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
}
