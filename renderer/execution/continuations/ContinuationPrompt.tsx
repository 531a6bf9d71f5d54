/*
 * Offers to resume or discard interrupted work while the shared store counts some for this
 * conversation. Resuming returns counts that are turned into notes, and these can outlast the
 * question. The number of waiting items isn't touched here; it follows the store.
 */
import { useState } from 'react'

import type { ContinuationMethods } from '#contract/execution/continuationMethods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Result } from '#contract/rpc/tables.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { type BrainPeer, useRpc } from '../../base/rpc.ts'
import { useStore } from '../../base/stores/store.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from '../ExecutionPanel.module.css'
import { pendingContinuations } from './pendingContinuations.ts'

/** Asks whether interrupted work of this conversation is to go on, and tells what became of it. */
export function ContinuationPrompt({ conversationId }: { conversationId: string }) {
  // Without a peer nothing is drawn. The key gives each conversation its own outcome and error, so
  // none shows up in the next one.
  const { peer } = useRpc()
  return peer && <Prompt key={conversationId} peer={peer} conversationId={conversationId} />
}

function Prompt({ peer, conversationId }: { peer: BrainPeer; conversationId: string }) {
  const t = useT()
  // A conversation that the store doesn't know counts as having nothing waiting.
  const count = useStore(pendingContinuations(peer), (counts) => counts[conversationId] ?? 0)
  const [outcome, setOutcome] = useState<Result<typeof ContinuationMethods, 'continuations.resume'>>()
  // Shared by both buttons, so neither can be pressed while the other's request runs.
  const { busy, error, run } = useAction()
  // One note for each count above zero: 2 dropped, 0 kept and 1 busy give two notes.
  const notes = outcome ? [
    ...(outcome.dropped > 0 ? [t('runtime.continuationDropped', { count: outcome.dropped })] : []),
    ...(outcome.kept > 0 ? [t('runtime.continuationKept', { count: outcome.kept })] : []),
    ...(outcome.busy > 0 ? [t('runtime.continuationBusy')] : []),
  ] : []
  // Stays after the hooks, which React needs in the same order each time. With a count of 0 the
  // panel remains as long as there are notes.
  if (count === 0 && notes.length === 0) return null
  // A failed attempt leaves the former outcome in place and adds the error.
  const resume = async (): Promise<void> => {
    const resumed = await run((signal) => peer.call('continuations.resume', { conversationId, confirmed: true }, { signal }), failure)
    if (resumed) setOutcome(resumed)
  }
  const discard = (): void => {
    // The notes tell of an earlier resuming and would be misleading beside a discard, so they go
    // before the request starts.
    setOutcome(undefined)
    void run((signal) => peer.call('continuations.discard', { conversationId }, { signal }), failure)
  }
  return (
    <div role="status" className={styles['panel']}>
      {count > 0 && (
        <div className={styles['line']}>
          <p>{t('runtime.continuationPrompt')}</p>
          <Button variant="ghost" disabled={busy} onClick={discard}>{t('runtime.continuationDiscard')}</Button>
          <Button variant="secondary" loading={busy} onClick={() => void resume()}>{t('runtime.continuationResume')}</Button>
        </div>
      )}
      {notes.map((note) => <p key={note}>{note}</p>)}
      {error && <p role="alert" data-failed className={styles['line']}>{t(error)}</p>}
    </div>
  )
}

/**
 * Decides by the error's code and not by its message; whatever isn't an RpcError counts as failed.
 */
const failure = (error: unknown): TextKey =>
  error instanceof RpcError && error.code === RpcErrorCodes.busy ? 'runtime.continuationBusy' : 'runtime.continuationFailed'
