/** Lines of the older text, from `start` to before `end`, and those of the newer one that stand in their place. */
export interface ChangedLines {
  readonly start: number
  readonly end: number
  readonly newStart: number
  readonly newEnd: number
}

/** Texts that differ in more places are shown as changed from the first of these to the last. */
const MAX_EDITS = 2000

/** What changed between two texts, with as few lines as possible. */
export function diffLines(older: readonly string[], newer: readonly string[]): ChangedLines[] {
  let start = 0
  while (start < older.length && start < newer.length && older[start] === newer[start]) start++
  let end = older.length
  let newEnd = newer.length
  while (end > start && newEnd > start && older[end - 1] === newer[newEnd - 1]) {
    end--
    newEnd--
  }
  if (start === end && start === newEnd) return []
  const whole = { start, end, newStart: start, newEnd }
  if (start === end || start === newEnd) return [whole]
  return shortestEdits(older.slice(start, end), newer.slice(start, newEnd))?.map((change) => ({
    start: change.start + start, end: change.end + start, newStart: change.newStart + start, newEnd: change.newEnd + start,
  })) ?? [whole]
}

/** Goes ever further along the diagonals of equal lines, one more edit at a time, until one of them reaches the end. */
function shortestEdits(older: readonly string[], newer: readonly string[]): ChangedLines[] | undefined {
  const steps: Int32Array[] = []
  const furthest = new Int32Array(2 * MAX_EDITS + 3)
  const middle = MAX_EDITS + 1
  const at = (line: Int32Array, diagonal: number): number => line[diagonal] ?? 0
  for (let edits = 0; edits <= MAX_EDITS; edits++) {
    steps.push(furthest.slice(middle - edits - 1, middle + edits + 2))
    for (let diagonal = -edits; diagonal <= edits; diagonal += 2) {
      const isInsertion = diagonal === -edits || (diagonal !== edits && at(furthest, middle + diagonal - 1) < at(furthest, middle + diagonal + 1))
      let x = isInsertion ? at(furthest, middle + diagonal + 1) : at(furthest, middle + diagonal - 1) + 1
      while (x < older.length && x - diagonal < newer.length && older[x] === newer[x - diagonal]) x++
      furthest[middle + diagonal] = x
      if (x >= older.length && x - diagonal >= newer.length) return trace(steps, older.length, newer.length)
    }
  }
  return undefined
}

/** Goes the way back and joins the edits that follow each other. */
function trace(steps: readonly Int32Array[], oldLength: number, newLength: number): ChangedLines[] {
  const changes: ChangedLines[] = []
  let x = oldLength
  let y = newLength
  for (let edits = steps.length - 1; edits > 0; edits--) {
    const furthest = steps[edits]
    const at = (diagonal: number): number => furthest?.[diagonal + edits + 1] ?? 0
    const diagonal = x - y
    const isInsertion = diagonal === -edits || (diagonal !== edits && at(diagonal - 1) < at(diagonal + 1))
    const before = isInsertion ? diagonal + 1 : diagonal - 1
    const start = at(before)
    const newStart = start - before
    const change = { start, end: isInsertion ? start : start + 1, newStart, newEnd: isInsertion ? newStart + 1 : newStart }
    const next = changes.at(-1)
    if (next && next.start === change.end && next.newStart === change.newEnd) changes[changes.length - 1] = { ...next, start: change.start, newStart: change.newStart }
    else changes.push(change)
    x = start
    y = newStart
  }
  return changes.reverse()
}
