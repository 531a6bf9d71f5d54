/*
 * Keeps the list of restore receipts in order and turns their states into text.
 * `mergeRestoreReceipts` joins what is held with what came in, and `isSettled` tells whether a
 * receipt ends its request.
 */
import type { FileRestore } from '#contract/changes/checkpoint.ts'
import type { Translator } from '#contract/text/translator.ts'

import { compareText } from '../../common/compareText.ts'

const MAX_HELD = 100

/** Newest first; of one restore what was told last. */
export function mergeRestoreReceipts(held: readonly FileRestore[], incoming: readonly FileRestore[]): FileRestore[] {
  const byId = new Map(held.map((receipt) => [receipt.id, receipt]))
  for (const receipt of incoming) {
    const known = byId.get(receipt.id)
    // On equal times the incoming receipt wins, so a repeated answer replaces the held one.
    if (!known || known.updatedAt <= receipt.updatedAt) byId.set(receipt.id, receipt)
  }
  // The id breaks ties between equal creation times, which keeps the order stable. Cutting after
  // the sort drops the oldest beyond `MAX_HELD`.
  return [...byId.values()].sort((one, other) => compareText(other.createdAt, one.createdAt) || compareText(other.id, one.id)).slice(0, MAX_HELD)
}

/**
 * `interrupted` and `conflict` count as settled too, though files may be left unrestored.
 */
export const isSettled = ({ state }: FileRestore): boolean => state !== 'intent' && state !== 'running'

const states = {
  intent: 'agentWork.restoreIntent',
  running: 'agentWork.restoreRunning',
  done: 'checkpoint.done',
  conflict: 'checkpoint.conflict',
  interrupted: 'checkpoint.interrupted',
} as const

export const restoreStatus = ({ state }: FileRestore, t: Translator): string => t(states[state])

export function restoreItemStatus({ state, reason }: FileRestore['items'][number], t: Translator): string {
  if (state === 'restored') return t('agentWork.fileRestored')
  // A given reason is more exact than the state, so it goes first.
  if (reason) return t(`checkpoint.restoreReason.${reason}`)
  if (state === 'conflict') return t('checkpoint.fileConflictUnknown')
  return t(state === 'interrupted' ? 'agentWork.fileInterrupted' : 'agentWork.filePending')
}
