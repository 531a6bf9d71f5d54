import { useState } from 'react'

import type { Approval } from '#contract/approvals/approval.ts'
import type { ApprovalAnswer } from '#contract/approvals/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useAction } from '../common/useAction.ts'
import { folderError } from '../folders/folderError.ts'

export interface Answering {
  busy: boolean
  error: TextKey | undefined
  /** What would be allowed is no longer what the card shows. */
  outdated: boolean
  answer: (decision: ApprovalAnswer['decision'], more?: Partial<ApprovalAnswer>) => Promise<boolean>
  /** Lets the person open another folder for the command that waits. */
  addFolder: () => Promise<void>
  /** Reads what has become of the request. */
  check: () => Promise<void>
  /** The person chose something else to allow. */
  revise: () => void
}

/** Answers one request, one thing at a time: a second press while the first is on its way does nothing. */
export function useAnswer({ id, conversationId, secretUses }: Approval, refresh: () => Promise<unknown>): Answering {
  const { peer } = useRpc()
  const { busy, error, setError, run } = useAction()
  const shown = JSON.stringify(secretUses ?? [])
  const [outdated, setOutdated] = useState<string>()

  const send = async (operation: (signal: AbortSignal) => Promise<unknown>, describe: (failure: unknown) => TextKey): Promise<boolean> => {
    const done = await run(async (signal) => {
      await operation(signal)
      return true
    }, describe)
    // Also after a failure: somebody may have answered elsewhere, or only the confirmation got lost.
    await refresh().catch(() => {})
    return done === true
  }
  const describeAnswer = (failure: unknown): TextKey => {
    const change = changeOf(failure)
    if (change) setOutdated(shown)
    return change ?? 'approval.error'
  }
  return {
    busy,
    error,
    outdated: outdated === shown,
    answer: (decision, more) =>
      send(() => requirePeer(peer).call('approvals.resolve', { id, decision, remember: false, ...(conversationId && { conversationId }), ...more }), describeAnswer),
    addFolder: async () => {
      await send((signal) => requirePeer(peer).call('approvals.addWritableFolder', { id }, { signal }), folderError)
    },
    check: async () => {
      await run(refresh, () => 'approval.error')
    },
    revise: () => {
      setOutdated(undefined)
      setError(undefined)
    },
  }
}

function changeOf(failure: unknown): TextKey | undefined {
  if (!(failure instanceof RpcError)) return undefined
  if (failure.message.includes('video_approval_changed')) return 'errors.video_approval_changed'
  return failure.code === RpcErrorCodes.invalidParams && failure.message.includes('Secret consent changed') ? 'approval.secretChanged' : undefined
}
