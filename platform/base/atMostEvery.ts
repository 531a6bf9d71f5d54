/** Does something at once, and then no more often than this. What comes in between is done together, and never left out. */
export function atMostEvery(ms: number, act: () => void): () => void {
  let timer: NodeJS.Timeout | undefined
  let isWaiting = false
  const now = (): void => {
    isWaiting = false
    timer = setTimeout(() => {
      timer = undefined
      if (isWaiting) now()
    }, ms).unref()
    act()
  }
  return () => {
    if (timer) isWaiting = true
    else now()
  }
}
