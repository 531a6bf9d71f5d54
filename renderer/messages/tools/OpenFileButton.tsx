/*
 * Looks up where a step's file was written and has the peer open that path. The step carries only
 * ids, so the search goes through the `file.written` entries of the audit log page by page until
 * one matches. A failed search and a failed open end in the same error text.
 */
import type { AuditEntry } from '#contract/audit/entry.ts'

import { type BrainPeer, requirePeer, useRpc } from '../../base/rpc.ts'
import { PAGE, pages } from '../../common/owners.ts'
import { useAction } from '../../common/useAction.ts'
import { useT } from '../../kit/texts.ts'
import styles from './ToolCallRow.module.css'

const MAX_PAGES = 25
const LIMIT_MS = 15_000

interface WritingStep {
  botId: string
  runId: string
  toolCallId: string
}

/** Opens what a step has written, as the system does. */
export function OpenFileButton(step: WritingStep) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  // The 15 seconds cover the whole search and the opening together, not each call by itself.
  const open = () => run((signal) => openWritten(requirePeer(peer), step, AbortSignal.any([signal, AbortSignal.timeout(LIMIT_MS)])), () => 'tool.openError')
  return (
    <p className={styles['facts']}>
      <button type="button" disabled={!peer || busy} className={styles['open']} onClick={() => void open()}>{t('tool.openFile')}</button>
      {error && <span role="alert"> · {t(error)}</span>}
    </p>
  )
}

/** The step names its file as the model did; where that led is in the activity log. */
async function openWritten(peer: BrainPeer, { botId, runId, toolCallId }: WritingStep, signal: AbortSignal): Promise<unknown> {
  // Both ids have to match. A page whose match has no path counts as a page without one, and the
  // search goes on.
  const isIts = (entry: AuditEntry): boolean => entry.runId === runId && entry.detail.toolCallId === toolCallId
  let read = 0
  for await (const page of pages((before) => peer.call('audit.list', { botId, kind: 'file.written', ...before, limit: PAGE }, { signal }))) {
    const path = page.find(isIts)?.detail.path
    if (path) return peer.call('files.open', { botId, path }, { signal })
    // Counts a page after it was searched, so the 25th is still looked at before the loop ends and
    // the error below is thrown.
    if (++read === MAX_PAGES) break
  }
  throw new Error('Nothing was written')
}
