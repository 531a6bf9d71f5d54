/** A provider may report no cost, or a useless one: both cost nothing. */
export const nonNegativeCost = (usd: number | null | undefined): number =>
  Number.isFinite(usd) ? Math.max(Number(usd), 0) : 0
