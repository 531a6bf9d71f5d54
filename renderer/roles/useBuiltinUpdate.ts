/*
 * Keeps the preview of a role update for one Bot and carries out the person's answers to it. The
 * preview is read on start and again whenever the revision rises, which happens after each answer
 * and when the Bot is reported as changed. Answers all go through act, which clears the last
 * outcome, makes the call, records the result and asks for a new preview.
 */
import { useEffect, useState } from 'react'

import type { BuiltinUpdatePreview } from '#contract/builtin/update.ts'
import { RpcError } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { type BrainPeer, requirePeer, useRpc, useRpcEvent } from '../base/rpc.ts'
import { useAction } from '../common/useAction.ts'

/** What the latest press came to. */
export interface UpdateOutcome {
  key: TextKey
  count: number
  failed: boolean
}

/** Several changes at once are read once. */
const SETTLE_MS = 200

/** What a newer version of a Bot's role would change, and the person's answers to it. Whoever shows another Bot begins anew. */
export function useBuiltinUpdate(botId: string) {
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const [preview, setPreview] = useState<BuiltinUpdatePreview | null>(null)
  const [outcome, setOutcome] = useState<UpdateOutcome>()
  // Counts the requests to read again. It has nothing to do with the revision inside a preview,
  // which goes along when adopting.
  const [revision, setRevision] = useState(0)

  useEffect(() => {
    const reading = new AbortController()
    const { signal } = reading
    const read = (): void => {
      peer?.call('builtin.update.preview', { botId }, { signal }).then(
        (answer) => !signal.aborted && setPreview(answer),
        () => !signal.aborted && setPreview(null),
      )
    }
    // The first reading starts without a delay. Later ones wait, and since each rise of the
    // revision clears the timer before it, three events within 200 ms lead to one call.
    const timer = setTimeout(read, revision === 0 ? 0 : SETTLE_MS)
    return () => {
      clearTimeout(timer)
      reading.abort()
    }
  }, [peer, botId, revision])
  const reload = (): void => setRevision((now) => now + 1)
  useRpcEvent('bots.changed', (changed) => changed.botId === botId && reload())

  // Finding the peer happens inside run, so having none takes the same path as a failed call. The
  // result is true only if the call got through.
  const act = async (ask: (brain: BrainPeer) => Promise<UpdateOutcome | undefined>, describe: (error: unknown) => TextKey): Promise<boolean> => {
    setOutcome(undefined)
    const done = await run(async () => {
      setOutcome(await ask(requirePeer(peer)))
      return true
    }, describe)
    // Reads again after a failure too, because the preview may be out of date by then.
    reload()
    return done === true
  }
  // An error from the action wins over a recorded outcome.
  return {
    preview,
    busy,
    outcome: error ? { key: error, count: 0, failed: true } : outcome,
    /** These are true when they went well. */
    adopt: ({ toVersion, revision: seen }: BuiltinUpdatePreview) =>
      act(async (brain) => {
        await brain.call('builtin.update.apply', { botId, toVersion, revision: seen })
        return { key: 'builtin.update.done', count: 0, failed: false }
      }, problemOf),
    keep: ({ toVersion }: BuiltinUpdatePreview) =>
      act(async (brain) => {
        await brain.call('builtin.update.dismiss', { botId, version: toVersion })
        return undefined
      }, problemOf),
    restore: () =>
      act(async (brain) => {
        // Restoring in part still counts as a call that went well, so act returns true although
        // the outcome is marked failed. With two entries in failed, the person is told of a count
        // of 2.
        const { failed } = await brain.call('builtin.update.restore', { botId })
        return failed.length > 0
          ? { key: 'builtin.update.restorePartial', count: failed.length, failed: true }
          : { key: 'builtin.update.restored', count: 0, failed: false }
      }, () => 'builtin.update.failed'),
  }
}

/**
 * Only this one message says that the update is no longer the one seen; every other failure gets
 * the general text.
 */
function problemOf(error: unknown): TextKey {
  return error instanceof RpcError && error.message === 'builtin_update_changed' ? 'builtin.update.changed' : 'builtin.update.failed'
}
