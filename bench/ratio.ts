/** What one measurement found: how much ours costs of what it is measured against, in the same run on the same machine. */
export interface Ratio {
  name: string
  ours: number
  base: number
  /** The ratio it should stay within. */
  aim?: number
}

export function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b)
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN
}

/** Times both in turn, so that whatever else the machine does slows both. The first round only warms up. */
export async function sideBySide(rounds: number, ours: () => Promise<number>, base: () => Promise<number>): Promise<{ ours: number; base: number }> {
  const times: { ours: number[]; base: number[] } = { ours: [], base: [] }
  for (let round = 0; round <= rounds; round++) {
    const [own, other] = [await ours(), await base()]
    if (round === 0) continue
    times.ours.push(own)
    times.base.push(other)
  }
  return { ours: median(times.ours), base: median(times.base) }
}

/** Milliseconds that the work took. */
export async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}
