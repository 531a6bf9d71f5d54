/*
 * Holds one notice at a time, with a stable function that replaces or clears it.
 */
import { useCallback, useEffect, useState } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

const SHOWN_MS = 5000

export interface Notice {
  readonly key: TextKey
  readonly isError: boolean
}

/** What came of the last action. Good news goes by itself. */
export function useNotice() {
  const [notice, setNotice] = useState<Notice>()
  useEffect(() => {
    if (!notice || notice.isError) return
    const timer = setTimeout(() => setNotice(undefined), SHOWN_MS)
    // A newer notice stops the timer of the one before, so it gets its own full five seconds.
    return () => clearTimeout(timer)
  }, [notice])
  const tell = useCallback((key: TextKey | undefined, isError = false) => setNotice(key && { key, isError }), [])
  return { notice, tell }
}
