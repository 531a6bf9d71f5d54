/*
 * Lets the person start the sorting of shared memories, follow it and cancel it. One state leads
 * from idle to running, perhaps through cancelling, to ended or failed, and from there a new start
 * is possible. Beside it, a ref holds the sort that counts at the moment: it prevents a second
 * start, and it tells whether a result that arrives is still wanted.
 */
import { useEffect, useRef, useState } from 'react'

import { memoryFailureNeedsSettings } from '#contract/memory/failureReason.ts'
import type { MemorySortResult } from '#contract/memory/upkeepMethods.ts'
import { RpcError } from '#contract/rpc/errors.ts'
import type { Translator } from '#contract/text/translator.ts'

import { useRpc, useRpcEvent } from '../../base/rpc.ts'
import { Button } from '../../kit/Button.tsx'
import { SettingsLine } from '../../kit/settings/SettingsLine.tsx'
import { SettingsRow } from '../../kit/settings/SettingsRow.tsx'
import { SettingsSection } from '../../kit/settings/SettingsSection.tsx'
import { useT } from '../../kit/texts.ts'
import { MemoryFallbackNotice } from '../MemoryNotices.tsx'
import { type MemorySort, startMemorySort } from './startMemorySort.ts'

type Progress = Pick<MemorySortResult, 'processed' | 'total' | 'moves'>
/**
 * Progress exists in the two working states alone, and the checks for that key rely on it.
 */
type State = { name: 'idle' } | { name: 'running' | 'cancelling'; progress: Progress } | { name: 'ended'; result: MemorySortResult } | { name: 'failed'; isBusy: boolean }

const nothing: Progress = { processed: 0, total: 0, moves: 0 }

/** Moves what all Bots know to the only one that needs it. */
export function MemorySortIntoPlace() {
  const t = useT()
  const { peer } = useRpc()
  const [state, setState] = useState<State>({ name: 'idle' })
  const running = useRef<MemorySort>(undefined)
  // The name is kept, so late progress does not turn cancelling back into running; when nothing is
  // at work it is ignored.
  useRpcEvent('memory.sortProgress', (progress) => setState((now) => ('progress' in now ? { ...now, progress } : now)))
  // Nobody waits for it any longer.
  useEffect(() => () => {
    // The ref is emptied before the cancel, so that start finds its sort no longer current and
    // sets no state. A cancel that fails has nobody left to tell.
    const sort = running.current
    running.current = undefined
    void sort?.cancel().catch(() => {})
  }, [peer])

  const start = async (): Promise<void> => {
    // Asks the ref and not the state, because the ref changes at once: two quick clicks begin one
    // sort.
    if (!peer || running.current) return
    const sort = (running.current = startMemorySort(peer))
    setState({ name: 'running', progress: nothing })
    let end: State
    try {
      end = { name: 'ended', result: await sort.result }
    } catch (error) {
      end = { name: 'failed', isBusy: error instanceof RpcError && error.message === 'memory_sort_busy' }
    }
    if (running.current !== sort) return
    running.current = undefined
    // A cancel aborts the waiting call, so the result rejects although nothing failed. It then
    // counts as cancelled with the last progress: after 3 moves the text still tells of those 3. A
    // sort that ended properly in the meantime keeps its real result.
    setState((now) => (now.name === 'cancelling' && end.name === 'failed' ? { name: 'ended', result: { ...now.progress, status: 'cancelled' } } : end))
  }
  const cancel = (): void => {
    // Only a running sort can become cancelling; a click that comes just after the end must not
    // overwrite the result.
    setState((now) => (now.name === 'running' ? { ...now, name: 'cancelling' } : now))
    void running.current?.cancel().catch(() => {})
  }
  const isWorking = state.name === 'running' || state.name === 'cancelling'
  return (
    <SettingsSection title={t('memorySettings.sortTitle')}>
      <SettingsRow label={t('memorySettings.sortIntoPlace')} note={t('memorySettings.sortLead')}>
        {isWorking ? (
          <Button variant="secondary" disabled={state.name === 'cancelling'} onClick={cancel}>{t('common.cancel')}</Button>
        ) : (
          <Button variant="secondary" disabled={!peer} onClick={() => void start()}>{t('memorySettings.sortStart')}</Button>
        )}
      </SettingsRow>
      {state.name !== 'idle' && <SettingsLine role="status">{textOf(state, t)}</SettingsLine>}
      {state.name === 'ended' && state.result.fallback && <MemoryFallbackNotice fallback={state.result.fallback} partial={state.result.status !== 'done'} />}
    </SettingsSection>
  )
}

function textOf(state: Exclude<State, { name: 'idle' }>, t: Translator): string {
  if ('progress' in state) return t('memorySettings.sortProgress', { ...state.progress })
  if (state.name === 'failed') return t(state.isBusy ? 'memorySettings.sortBusy' : 'memorySettings.failed')
  const { status, moves, failureReason = 'failed' } = state.result
  const moved = moves > 0 && t('memorySettings.sortResult', { count: moves })
  // Done with 3 moves gives the count alone, done with 0 the text for nothing to sort, and
  // cancelled with 3 both, joined by a space.
  const end = status === 'failed'
    ? memoryFailureNeedsSettings(failureReason) ? t('memorySettings.dream.runFailed') : t('memorySettings.dream.runStopped', { reason: t(`memorySettings.maintenance.${failureReason}`) })
    : status === 'done' ? !moved && t('memorySettings.sortEmpty') : t(`memorySettings.sort.${status}`)
  return [moved, end].filter(Boolean).join(' ')
}
