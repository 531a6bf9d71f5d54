/*
 * Shows a notice while the runtime's health names this Bot, and a dialog that asks for a forced
 * release. The list of named Bots comes from one first request and from later events, and decides
 * about the notice alone. The dialog has its own flag and stays open until a release is answered
 * as healthy or the person closes it.
 */
import { useEffect, useState } from 'react'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { RuntimeHealth } from '#contract/runtime/methods.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { actionError } from '../common/actionError.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { useT } from '../kit/texts.ts'
import { Problem } from './Problem.tsx'

/**
 * In milliseconds, so 45 seconds, given to the release call as its own timeout.
 */
const RELEASE_MS = 45_000

/** Says that a Bot can't bring its work to an end, and lets the person give that up. */
export function StuckRun({ botId }: { botId: string }) {
  const t = useT()
  const { peer } = useRpc()
  const [botIds, setBotIds] = useState<readonly string[]>([])
  const [isAsking, setAsking] = useState(false)
  const { busy, error, setError, run } = useAction()
  useEffect(() => {
    if (!peer) return
    // Open means that the first answer may still be used. An event, that answer itself or the
    // cleanup closes it.
    let isOpen = true
    const settle = (health: RuntimeHealth): void => {
      isOpen = false
      setBotIds(health.botIds)
    }
    // Subscribing comes before asking, so a change between the two isn't missed. If the request
    // fails, the list stays as it is and events can still fill it.
    const unsubscribe = peer.on('runtime.health', settle)
    // What was told meanwhile is newer.
    peer.call('runtime.health.get').then((health) => isOpen && settle(health), () => {})
    return () => {
      isOpen = false
      unsubscribe()
    }
  }, [peer])

  const release = async (): Promise<void> => {
    const health = await run(
      () => requirePeer(peer).call('runtime.forceRelease', { botId, confirmed: true }, { timeoutMs: RELEASE_MS }),
      (failure) => (failure instanceof RpcError && failure.code === RpcErrorCodes.busy ? 'runtime.forceReleaseFailed' : actionError(failure)),
    )
    // No health means that the call failed and its error is already set. An answer that isn't
    // healthy is no exception, so its error has to be set here.
    if (health?.healthy) setAsking(false)
    else if (health) setError('runtime.forceReleaseFailed')
  }
  return (
    <>
      {botIds.includes(botId) && (
        <Problem>
          <p>{t('runtime.drainFailedBot')}</p>
          <Button variant="ghost" disabled={!peer} onClick={() => setAsking(true)}>{t('runtime.forceRelease')}</Button>
        </Problem>
      )}
      {isAsking && (
        <Overlay
          title={t('runtime.forceRelease')}
          icon="power"
          tone="red"
          busy={busy}
          close={() => setAsking(false)}
          problem={error && t(error)}
          action={<Button danger loading={busy} disabled={!peer} onClick={() => void release()}>{t('runtime.forceRelease')}</Button>}
        >
          <p>{t('runtime.forceReleaseConfirm')}</p>
        </Overlay>
      )}
    </>
  )
}
