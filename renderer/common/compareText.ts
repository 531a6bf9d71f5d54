/** The order of ids and times, which no language has a say in. */
export const compareText = (one: string, other: string): number => (one < other ? -1 : one > other ? 1 : 0)
