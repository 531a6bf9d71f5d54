import { useLayoutEffect, useMemo, useRef, useState } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'

import { useRpc } from '../base/rpc.ts'
import { useT } from '../kit/texts.ts'

/** A failure of setting something up that knows what to tell the person. */
export class SetupError extends Error {
  override readonly name = 'SetupError'
  readonly key: TextKey

  constructor(key: TextKey) {
    super(key)
    this.key = key
  }
}

export interface Task {
  busy: boolean
  /** Up to date also before the next render. */
  isBusy: () => boolean
  /** Secrets can't be kept on this computer. */
  blocked: boolean
  error: string | undefined
  /** For offering a next step after one kind of failure. */
  errorKey: TextKey | undefined
  success: string | undefined
  setSuccess: (text: string | undefined) => void
  /** Starts the action unless another one runs. */
  run: (action: () => Promise<unknown>) => Promise<void>
}

interface Progress {
  busy: boolean
  blocked: boolean
  errorKey?: TextKey | undefined
  success?: string | undefined
}

const idle: Progress = { busy: false, blocked: false }

/** Runs what a page of settings does, one at a time. A new peer or scope begins afresh: what ran before is not heard of again. */
export function useTask(scope?: unknown): Task {
  const t = useT()
  const { peer } = useRpc()
  const owner = useMemo(() => ({ peer, scope }), [peer, scope])
  const current = useRef<typeof owner>(undefined)
  const running = useRef<typeof owner>(undefined)
  const [latest, setLatest] = useState({ owner, progress: idle })
  const progress = latest.owner === owner ? latest.progress : idle
  useLayoutEffect(() => {
    current.current = owner
    return () => {
      current.current = undefined
    }
  }, [owner])

  const report = (change: Partial<Progress>): void => {
    if (current.current !== owner) return
    setLatest((last) => ({ owner, progress: { ...(last.owner === owner ? last.progress : idle), ...change } }))
  }
  const run = async (action: () => Promise<unknown>): Promise<void> => {
    if (current.current !== owner || running.current === owner) return
    running.current = owner
    report({ busy: true, errorKey: undefined, success: undefined })
    try {
      await action()
    } catch (error) {
      const errorKey = error instanceof SetupError ? error.key : 'setup.failed'
      report({ errorKey, ...(errorKey === 'models.noSecretStore' && { blocked: true }) })
    } finally {
      if (running.current === owner) running.current = undefined
      report({ busy: false })
    }
  }

  const { busy, blocked, errorKey, success } = progress
  return {
    busy,
    isBusy: () => running.current === owner,
    blocked,
    error: errorKey && t(errorKey),
    errorKey,
    success,
    setSuccess: (text) => report({ success: text }),
    run,
  }
}
