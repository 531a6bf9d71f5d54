import { useEffect, useEffectEvent, useRef } from 'react'

/** Gives a function that acts at once, or as soon as what is asked for is there: nobody has to type at the pace of a search. */
export function useOnceReady(ready: boolean, asked: string, act: () => void): () => void {
  const waiting = useRef<string>(undefined)
  const actNow = useEffectEvent(act)
  useEffect(() => {
    if (!ready) return
    // Whoever went on typing meant something else.
    if (waiting.current === asked) actNow()
    waiting.current = undefined
  }, [ready, asked])
  return () => {
    if (ready) act()
    else waiting.current = asked
  }
}
