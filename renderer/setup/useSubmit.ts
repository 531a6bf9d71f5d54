import { useRef, useState } from 'react'

import { RpcError } from '#contract/rpc/errors.ts'

import { callErrorText } from '../common/failureText.ts'
import { useT } from '../kit/texts.ts'

/** Runs a form's action once at a time, and keeps what went wrong until the next try. */
export function useSubmit(action: () => Promise<void>) {
  const t = useT()
  const running = useRef(false)
  const [state, setState] = useState<{ busy: boolean; failure?: { error: unknown } }>({ busy: false })
  const submit = async (): Promise<void> => {
    if (running.current) return
    running.current = true
    setState({ busy: true })
    try {
      await action()
      setState({ busy: false })
    } catch (error) {
      setState({ busy: false, failure: { error } })
    } finally {
      running.current = false
    }
  }
  const { busy, failure } = state
  return {
    busy,
    error: failure && callErrorText(failure.error, t),
    /** The service was found, and did not take the key. */
    isKeyRefused: failure?.error instanceof RpcError && failure.error.message === 'auth_failed',
    submit,
  }
}
