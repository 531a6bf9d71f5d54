import { useCallback, useLayoutEffect, useRef, useState } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import { actionError } from './actionError.ts'

export interface Action {
  busy: boolean
  /** What went wrong last, until the next run. */
  error: TextKey | undefined
  setError: (error: TextKey | undefined) => void
  /**
   * Starts the operation unless another one runs, and gives its result; nothing after a failure, or when the component
   * has gone away, which also aborts the signal.
   */
  run: <Result>(
    operation: (signal: AbortSignal) => Promise<Result>,
    describe?: (error: unknown) => TextKey | undefined,
  ) => Promise<Result | undefined>
}

/** Lets a component ask the brain for one thing at a time. */
export function useAction(): Action {
  const running = useRef(false)
  const lifetime = useRef<AbortController>(undefined)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<TextKey>()
  useLayoutEffect(() => {
    const current = (lifetime.current = new AbortController())
    return () => current.abort()
  }, [])

  const run = useCallback<Action['run']>(async (operation, describe = actionError) => {
    const signal = lifetime.current?.signal
    if (running.current || !signal || signal.aborted) return undefined
    running.current = true
    setBusy(true)
    setError(undefined)
    try {
      const result = await operation(signal)
      return signal.aborted ? undefined : result
    } catch (failure) {
      if (!signal.aborted) setError(describe(failure))
      return undefined
    } finally {
      running.current = false
      setBusy(false)
    }
  }, [])
  return { busy, error, setError, run }
}
