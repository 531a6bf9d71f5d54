/** The local midnight that began the day, as a stored time: memory work spends against a budget of that day. */
export function memoryBudgetDayStart(at = new Date()): string {
  return new Date(at.getFullYear(), at.getMonth(), at.getDate()).toISOString()
}
