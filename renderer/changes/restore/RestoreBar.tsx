/*
 * Renders the footer below a run's file list, where chosen files are restored, a failed read is
 * retried and earlier restores can be looked up. What it shows comes from the `Restoring` store,
 * and presses go back into that store, while the chosen paths and whether restoring is possible
 * arrive as props. One main button carries the flow: the first press asks for confirmation, the
 * second sends, and an unanswered request is sent again without asking. Receipts know their files
 * by item id, so the outcome and the history look the names up in the checkpoint.
 */
import type { FileCheckpoint, FileRestore } from '#contract/changes/checkpoint.ts'

import { useStore } from '../../base/stores/store.ts'
import { Button } from '../../kit/Button.tsx'
import { Disclosure } from '../../kit/Disclosure.tsx'
import { useT, useTexts } from '../../kit/texts.ts'
import { splitPath } from '../list/names.ts'
import { restoreItemStatus, restoreStatus } from './receipts.ts'
import styles from './RestoreBar.module.css'
import type { Restoring } from './restoring.ts'

export interface RestoreBarProps {
  restoring: Restoring
  /** Ticked, and still to be restored. */
  chosen: readonly string[]
  /** Any of the listed files can be restored. */
  isPossible: boolean
  hasFiles: boolean
  /** The Bot works, so that files may change at any moment. */
  running: boolean
}

/** Below the files: takes back the chosen ones, and tells what came of it. */
export function RestoreBar({ restoring, chosen, isPossible, hasFiles, running }: RestoreBarProps) {
  const t = useT()
  const { roots, checkpoint, outcome, receipts, isReading, isWorking, isConfirming, pending, error } = useStore(restoring, (state) => state)
  const count = pending?.itemIds.length ?? chosen.length
  // The first match wins. Work in progress hides the other states, and an unanswered request
  // outranks confirming because it is not confirmed a second time. Neither of these two labels
  // shows a count.
  const label = isWorking ? t('agentWork.restoreRunning')
    : pending ? t('checkpoint.retryRequest')
    : isConfirming ? t('managed.confirm', { count })
    : count === 0 ? t('agentWork.restoreNone')
    : t('agentWork.restoreSelected', { count })
  // With no outcome from this store, the newest interrupted receipt takes its place, so that it
  // can still be resumed. `receipts` is sorted newest first, hence `find` meets the latest one.
  const shown = outcome ?? receipts.find(({ state }) => state === 'interrupted')
  // A first press only sets `isConfirming`; the next one sends. With a pending request the
  // confirmation is skipped, and `restore` repeats that request as it was, whatever `chosen` holds
  // by now.
  const press = (): void => {
    if (pending || isConfirming) void restoring.restore(chosen)
    else restoring.confirm(true)
  }
  // Only a finished read without an error can tell that nothing is restorable. Without
  // `!isReading` the note would already show during the first read, when there is no checkpoint
  // yet.
  const isHopeless = hasFiles && !isPossible && !isReading && !pending && !error
  // An expired checkpoint is left to `limits`, which names that cause instead of the general one.
  const note = isHopeless && checkpoint?.state !== 'expired' ? (running ? 'checkpoint.running' : 'checkpoint.noRestorable') : limits(checkpoint, isPossible)
  return (
    <footer className={styles['bar']}>
      {shown && checkpoint && <Outcome restore={shown} checkpoint={checkpoint} resume={running || isWorking ? undefined : restoring.resume} />}
      {error && (
        <p role="alert" className={styles['alert']}>
          {t(error)} <Button variant="ghost" disabled={isReading || isWorking} onClick={() => void restoring.reload()}>{t('common.retry')}</Button>
        </p>
      )}
      {note && <p>{t(note)}</p>}
      {roots.length > 1 && (
        <div role="group" aria-label={t('checkpoint.chooseRoot')} className={styles['roots']}>
          <p>{t('checkpoint.chooseRoot')}</p>
          {roots.map(({ id, root }) => (
            <Button key={id} variant="pill" title={root} aria-pressed={id === checkpoint?.id} disabled={isWorking || pending !== undefined} onClick={() => restoring.pickRoot(id)}>
              {splitPath(root).name || root}
            </Button>
          ))}
        </div>
      )}
      {checkpoint && (pending || isPossible) && (
        <div className={styles['actions']}>
          <Button
            variant={isConfirming ? 'primary' : 'secondary'}
            loading={isWorking}
            disabled={running || checkpoint.state === 'expired' || (!pending && chosen.length === 0)}
            onClick={press}
          >
            {label}
          </Button>
          {isConfirming && !pending && <Button variant="ghost" disabled={isWorking} onClick={() => restoring.confirm(false)}>{t('common.cancel')}</Button>}
          <p>{t(running ? 'checkpoint.running' : isConfirming ? 'checkpoint.confirmHint' : pending && !isWorking ? 'checkpoint.requestUnconfirmed' : 'checkpoint.coverage')}</p>
        </div>
      )}
      {checkpoint && receipts.length > 0 && <History receipts={receipts} checkpoint={checkpoint} />}
    </footer>
  )
}

/**
 * Picks the text key for what limits this checkpoint, if anything does. Expiry comes first; a
 * truncated checkpoint, or one in a state other than `available`, is called partial as long as
 * something can be restored. For example, `available` with `truncated` set gives
 * `checkpoint.partial` when `isPossible`, and nothing otherwise.
 */
function limits(checkpoint: FileCheckpoint | undefined, isPossible: boolean) {
  if (!checkpoint || (checkpoint.state === 'available' && !checkpoint.truncated)) return undefined
  if (checkpoint.state === 'expired') return 'checkpoint.expired'
  return isPossible ? 'checkpoint.partial' : undefined
}

/**
 * An id that the checkpoint doesn't hold falls back to the empty path instead of throwing.
 */
const nameOf = (checkpoint: FileCheckpoint, itemId: string): string =>
  splitPath(checkpoint.items.find(({ id }) => id === itemId)?.path ?? '').name

interface OutcomeProps {
  restore: FileRestore
  checkpoint: FileCheckpoint
  /**
   * Undefined while the Bot runs or a restore is under way; the button then stays visible but
   * disabled.
   */
  resume: ((id: string) => Promise<void>) | undefined
}

/** What went well is told in a word, what didn't by name. */
function Outcome({ restore, checkpoint, resume }: OutcomeProps) {
  const t = useT()
  const left = restore.items.filter(({ state }) => state !== 'restored')
  return (
    <div role="status" data-state={restore.state} className={styles['outcome']}>
      <p>{restoreStatus(restore, t)}</p>
      {left.length > 0 && (
        <ul>
          {left.map((item) => <li key={item.itemId}>{nameOf(checkpoint, item.itemId)} · {restoreItemStatus(item, t)}</li>)}
        </ul>
      )}
      {restore.state === 'conflict' && <p>{t('checkpoint.reselectConflict')}</p>}
      {restore.state === 'interrupted' && (
        <Button variant="secondary" disabled={!resume} onClick={() => void resume?.(restore.id)}>{t('checkpoint.resume')}</Button>
      )}
    </div>
  )
}

function History({ receipts, checkpoint }: { receipts: readonly FileRestore[]; checkpoint: FileCheckpoint }) {
  const { t, language } = useTexts()
  const time = new Intl.DateTimeFormat(language, { dateStyle: 'medium', timeStyle: 'short' })
  return (
    <Disclosure title={t('agentWork.restoreRecords')} className={styles['history']}>
      <ul>
        {receipts.map((receipt) => (
          <li key={receipt.id}>
            <p>{time.format(new Date(receipt.createdAt))} · {restoreStatus(receipt, t)}</p>
            <p>{receipt.items.map(({ itemId }) => nameOf(checkpoint, itemId)).join(', ')}</p>
          </li>
        ))}
      </ul>
    </Disclosure>
  )
}
