/*
 * Offers archiving, restoring and deleting for one plan or subtask in a popup menu. Every choice
 * becomes the same request, the entry with an action added, and the answer isn't used here: the
 * lists learn of the change by an event. Deleting takes a second step, in which the menu's content
 * is replaced by a question.
 */
import { useState } from 'react'

import type { ExecutionCollectionMethods } from '#contract/execution/collectionMethods.ts'
import { RpcError } from '#contract/rpc/errors.ts'
import type { Params } from '#contract/rpc/tables.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { PopupMenu } from '../../kit/menu/PopupMenu.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './archive.module.css'

const LIMIT_MS = 10_000

/**
 * Derived from the contract, so the entry and its actions follow the method's parameters.
 */
type Change = Params<typeof ExecutionCollectionMethods, 'execution.collection.change'>

export interface EntryMenuProps {
  /** A plan without an id is the one that the Bot works by. */
  entry: Omit<Change, 'action'>
  /**
   * Decides whether the first button restores or archives.
   */
  isArchived?: boolean
  /**
   * The menu also can't be opened without a peer, whatever is passed here.
   */
  disabled?: boolean
  /** An archived plan can't take the place of another one. */
  isPlaceTaken?: boolean
}

/** Puts a plan or a subtask away, brings it back or deletes it. The lists that show it are told by the brain. */
export function EntryMenu({ disabled = false, ...entry }: EntryMenuProps) {
  const t = useT()
  const { peer } = useRpc()
  return <PopupMenu label={t('execution.manageEntry')} icon="more" disabled={disabled || !peer}><Actions {...entry} /></PopupMenu>
}

function Actions({ entry, isArchived = false, isPlaceTaken = false }: Omit<EntryMenuProps, 'disabled'>) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  // True while the question before deleting is shown; cancelling returns to the first buttons.
  const [isAsked, ask] = useState(false)
  // The entry carries the version that the list had shown, so a request based on an outdated view
  // can be told from a current one. A refusal becomes a text through failure and appears below the
  // buttons.
  const change = (action: Change['action']): void =>
    void run((signal) => requirePeer(peer).call('execution.collection.change', { ...entry, action }, { signal, timeoutMs: LIMIT_MS }), failure)
  // While a request runs, the button that started it shows as loading and the other one is
  // disabled. A taken place blocks restoring but leaves deleting possible.
  return (
    <>
      {isAsked ? (
        <>
          <p className={styles['hint']}>{t(entry.kind === 'task' ? 'execution.deleteTaskHint' : 'execution.deletePlanHint')}</p>
          <Button danger variant="ghost" loading={busy} onClick={() => change('delete')}><Icon name="trash" size={16} />{t('execution.deleteEntry')}</Button>
          <Button variant="ghost" disabled={busy} onClick={() => ask(false)}>{t('common.cancel')}</Button>
        </>
      ) : (
        <>
          <Button variant="ghost" loading={busy} disabled={isPlaceTaken} onClick={() => change(isArchived ? 'restore' : 'archive')}>
            <Icon name={isArchived ? 'undo' : 'archive'} size={16} />
            {t(isArchived ? 'execution.restoreEntry' : 'execution.archiveEntry')}
          </Button>
          {isPlaceTaken && <p className={styles['hint']}>{t('execution.restorePlanHint')}</p>}
          <Button danger variant="ghost" disabled={busy} onClick={() => ask(true)}><Icon name="trash" size={16} />{t('execution.deleteEntry')}</Button>
        </>
      )}
      {error && <p role="alert" className={styles['hint']}>{t(error)}</p>}
    </>
  )
}

/**
 * Looks for the known codes inside the message, so text around them does no harm. Errors of
 * another kind, and codes not listed here, get the general text.
 */
function failure(error: unknown): TextKey {
  const reason = error instanceof RpcError ? error.message : ''
  if (reason.includes('execution_collection_busy')) return 'execution.collectionBusy'
  return reason.includes('execution_collection_changed') ? 'execution.collectionConflict' : 'execution.changeError'
}
