/*
 * Keeps the state of one draft in step with the other side and carries the person's answer to it.
 * Its status comes from a reading at the start or on a check, from a pushed event, and from the
 * result of an answer or a load. These share one state object and the `epoch` counter, which lets
 * a slow reading be dropped when something newer has come in. After an event or an answer the
 * parent's `refresh` is called too, so that the approval itself can follow.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'

import type { Approval } from '#contract/approvals/approval.ts'
import type { DraftStatus } from '#contract/drafts/draft.ts'
import type { DraftMethods } from '#contract/drafts/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Result } from '#contract/rpc/tables.ts'

import { requirePeer, useRpc, useRpcEvent } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'

const READ_MS = 15_000
const SEND_MS = 30_000

export type DraftError = 'load' | 'invalid' | 'denied' | 'uncertain' | 'failed' | 'changed'

type LoadedDraft = Pick<Result<typeof DraftMethods, 'drafts.get'>, 'content' | 'calendarName' | 'calendarTimeZone'>

interface DraftState {
  /** As it was last heard of. */
  status?: DraftStatus | undefined
  loaded?: LoadedDraft | undefined
  /** What the person made of the content, while they edit it. */
  edited?: string | undefined
  error?: DraftError | undefined
}

export interface DraftInHand extends DraftState {
  busy: boolean
  edit: (text: string | undefined) => void
  load: () => Promise<void>
  /** Asks again what has become of it. */
  check: () => Promise<void>
  send: (more: { content?: string; rememberTarget?: boolean }) => Promise<void>
  discard: () => Promise<void>
}

/** Follows what would be sent out, and answers for it once. */
export function useDraft({ id: approvalId, status: asked }: Approval, conversationId: string, refresh: () => Promise<unknown>): DraftInHand {
  const { peer } = useRpc()
  const { busy, run } = useAction()
  // An approval no longer pending doesn't say how the draft ended, so the status stays undefined
  // until it is read.
  const [draft, setDraft] = useState<DraftState>({ status: asked === 'pending' ? 'pending' : undefined })
  const [checks, setChecks] = useState(0)
  /** Rises with each newer status, so that what an older reading finds is left out. */
  const epoch = useRef(0)
  const scope = { approvalId, conversationId }

  // A status other than pending takes the content and edits with it, and an error left out clears
  // the old one.
  const learn = (status: DraftStatus, error?: DraftError): void => {
    epoch.current += 1
    setDraft((known) => ({ ...(status === 'pending' && known), status, error }))
  }
  // A failed refresh is noted only if no error stands yet, so it can't cover the reason an answer
  // failed.
  const reread = async (error: DraftError): Promise<void> => {
    await refresh().catch(() => setDraft((known) => ({ ...known, error: known.error ?? error })))
  }
  // If a reading begins at epoch 2 and an event raises it to 3, the reading is dropped on arrival,
  // failed or not. Text is kept for pending and unknown, because an unknown draft may prove to be
  // waiting still.
  const takeRead = useEffectEvent((begun: number, status?: DraftStatus) => {
    if (begun !== epoch.current) return
    setDraft((known) => {
      if (!status) return { ...known, error: known.error ?? 'load' }
      return { ...((status === 'pending' || status === 'unknown') && known), status, error: errorAfter(known.error, status) }
    })
  })
  useEffect(() => {
    if (!peer || !conversationId) return undefined
    const reading = new AbortController()
    const begun = epoch.current
    peer.call('drafts.status', { approvalId, conversationId }, { signal: reading.signal, timeoutMs: READ_MS }).then(
      ({ status }) => !reading.signal.aborted && takeRead(begun, status),
      () => !reading.signal.aborted && takeRead(begun),
    )
    return () => reading.abort()
  }, [peer, approvalId, conversationId, asked, checks])
  useRpcEvent('drafts.changed', (change) => {
    if (change.approvalId !== approvalId) return
    learn(change.status)
    void reread('load')
  })

  const answer = async (resolution: { action: 'send' | 'discard'; content?: string; rememberTarget?: boolean }): Promise<void> => {
    // Nothing has left the page, so there is nothing to be unsure of.
    if (!peer) return setDraft((known) => ({ ...known, error: 'failed' }))
    await run(async (signal) => {
      setDraft((known) => ({ ...known, error: undefined }))
      try {
        // Unlike in `load`, the abort signal isn't passed on: an abort doesn't call the answer
        // back, it just keeps the result out of the state.
        const { status } = await peer.call('drafts.resolve', { approvalId, ...resolution }, { timeoutMs: SEND_MS })
        if (signal.aborted) return
        learn(status)
        await reread('load')
      } catch (failure) {
        if (signal.aborted) return
        const { status, error } = outcomeOf(failure)
        // Raised before the new check starts, so a reading begun before the failure is dropped and
        // the one that follows counts.
        epoch.current += 1
        // What was typed stays until it is sure that the draft can't be sent any more.
        setDraft((known) => ({ ...known, status: status ?? known.status, error }))
        setChecks((count) => count + 1)
        void reread('uncertain')
      }
    })
  }
  return {
    ...draft,
    busy,
    edit: (edited) => setDraft((known) => ({ ...known, edited })),
    load: async () => {
      if (!conversationId) return
      await run(async (signal) => {
        setDraft((known) => ({ ...known, error: undefined }))
        try {
          const { status, content, calendarName, calendarTimeZone } = await requirePeer(peer).call('drafts.get', scope, { signal, timeoutMs: READ_MS })
          if (signal.aborted) return
          epoch.current += 1
          // Replaces the state as a whole, so a fresh load also drops edits and errors; content is
          // kept only while the draft is pending.
          setDraft(status === 'pending' ? { status, loaded: { content, calendarName, calendarTimeZone } } : { status })
        } catch {
          if (!signal.aborted) setDraft((known) => ({ ...known, error: 'load' }))
        }
      })
    },
    check: async () => {
      setChecks((count) => count + 1)
      await reread('load')
    },
    send: (more) => answer({ action: 'send', ...more }),
    discard: () => answer({ action: 'discard' }),
  }
}

/** A draft that still waits was not sent; whatever else was said about it stays until its end is known. */
function errorAfter(error: DraftError | undefined, status: DraftStatus): DraftError | undefined {
  if (error === 'load') return undefined
  // After a lost connection `uncertain` becomes `failed` if the status is pending, stays while it
  // is unknown or sending, and goes once it is, say, sent. `invalid`, `denied` and `failed` are
  // left as they are.
  if (error !== 'uncertain' && error !== 'changed') return error
  if (status === 'pending') return error === 'uncertain' ? 'failed' : error
  return status === 'unknown' || status === 'sending' ? error : undefined
}

/** What a failed answer says of the draft; without a status it is as it was. */
function outcomeOf(failure: unknown): { status?: DraftStatus; error?: DraftError } {
  // Anything but an RpcError leaves both undefined and ends in the default, unknown and uncertain.
  const { code, message } = failure instanceof RpcError ? failure : {}
  switch (code) {
    case RpcErrorCodes.draftExpired:
      return { status: 'expired' }
    case RpcErrorCodes.draftContentInvalid:
      return { error: 'invalid' }
    case RpcErrorCodes.draftDenied:
      return { error: 'denied' }
    case RpcErrorCodes.draftExecutionFailed:
      // One code covers both cases; just the message tells a send that may have happened from one
      // that failed.
      return message === 'draft_execution_uncertain' ? { status: 'unknown', error: 'uncertain' } : { status: 'failed', error: 'failed' }
    case RpcErrorCodes.draftChanged:
    case RpcErrorCodes.draftResolved:
    case RpcErrorCodes.draftUnavailable:
      return { status: 'unknown', error: 'changed' }
    default:
      return { status: 'unknown', error: 'uncertain' }
  }
}
