/*
 * Lists the working copies of a conversation's repository and lets a person open, review, create,
 * merge, remove or recover them. A hook reads the list, and reads it again on a change event or on
 * reload. Creating, recovering and confirmed merges or removals go through act, which runs the
 * call, shows its notice and reloads. Merging and removing take two steps: inspect fetches the
 * present record and opens a question under its row, and confirming passes on that same record, so
 * the change is decided on the state that was inspected.
 */
import { useCallback, useEffect, useState } from 'react'

import type { ChangesTarget } from '#contract/changes/target.ts'
import type { ManagedWorktree, WorktreeView } from '#contract/changes/worktree.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { isDisconnected, requirePeer, useRpc, useRpcEvent } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import type { EvidenceScope } from '../../evidence/EvidencePanel.tsx'
import { Button } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { Screen } from '../pane/Screen.tsx'
import { EvidenceView } from '../review/EvidenceView.tsx'
import { changesErrorKey } from '../source/errors.ts'
import { changeWorktree, inspectWorktree } from './operations.ts'
import styles from './Worktrees.module.css'

const WORKTREE_MS = 120_000
const READ_MS = 30_000

export interface WorktreesPanelProps {
  /** The conversation, whichever of its folders is shown. */
  target: ChangesTarget
  /** Where a new working copy begins; null where none can be made. */
  head: string | null
  running: boolean
  back: () => void
  /** Shows the changes in a working copy. */
  open: (rootId: string) => void
  /** The folder holds other commits now. */
  integrated: () => void
}

/**
 * The question that is open, with the record as it stood when the person asked. Confirming uses
 * this record and not a newer one.
 */
interface Asked {
  readonly rootId: string
  readonly removes: boolean
  readonly record: ManagedWorktree
}

/** The working copies of the conversation's repository, in which Bots work apart from the person. */
export function WorktreesPanel({ target: { conversationKey, topicId }, head, running, back, open, integrated }: WorktreesPanelProps) {
  const t = useT()
  const { peer } = useRpc()
  // Leaves out the rootId, which goes separately where one working copy is meant. This is a new
  // object on each render, so the hook's effect depends on the two keys instead.
  const target = { conversationKey, ...(topicId !== undefined && { topicId }) }
  const { views, more, error: unread, reload } = useWorktreeViews(target)
  const { busy, error, run } = useAction()
  const [asked, ask] = useState<Asked>()
  const [notice, tell] = useState<TextKey>()
  const [isCreating, setCreating] = useState(false)
  const [reviewed, setReviewed] = useState<EvidenceScope>()
  const isBlocked = busy || running

  // The work returns the key of the notice to show, or undefined for none. The question closes and
  // the list is read again after a failure too, since a call may have changed something before it
  // failed.
  const act = async (work: (signal: AbortSignal) => Promise<TextKey | undefined>): Promise<void> => {
    tell(undefined)
    tell(await run(work, changesErrorKey))
    ask(undefined)
    reload()
  }
  const create = async (): Promise<void> => {
    setCreating(true)
    await act(async (signal) => {
      const caller = requirePeer(peer)
      const allocation = await caller.call('worktrees.allocate', { target }, { signal, timeoutMs: WORKTREE_MS })
      // Creation needs both the allocated id and a head to begin from. Without one of them the
      // person gets a notice, not an error.
      if (!allocation || !head) return 'managed.notPossible'
      // The expected head is the one this panel was given, and the requestId is new for each
      // press.
      await caller.call('worktrees.create', { target, allocationId: allocation.id, requestId: crypto.randomUUID(), expectedSourceHead: head }, { signal, timeoutMs: WORKTREE_MS })
      return 'managed.createdUnbound'
    })
    setCreating(false)
  }
  // Doesn't go through act: on success the evidence view takes the panel's place, and there is
  // nothing to reload.
  const review = async (rootId: string): Promise<void> => {
    tell(undefined)
    const begun = await run((signal) => requirePeer(peer).call('worktrees.review', { target, rootId }, { signal, timeoutMs: READ_MS }), changesErrorKey)
    if (begun) setReviewed({ botId: begun.botId, conversationId: begun.conversationId, rootId: begun.rootId })
  }
  const inspect = async (rootId: string, removes: boolean): Promise<void> => {
    tell(undefined)
    const record = await run((signal) => inspectWorktree(requirePeer(peer), target, rootId, signal), changesErrorKey)
    // Without a record this sets undefined, which also closes a question left open from before.
    ask(record && { rootId, removes, record })
  }
  const failure = error ?? unread
  // The panel itself stays mounted, so going back needs no new reading of the list.
  if (reviewed) return <EvidenceView scope={reviewed} back={() => setReviewed(undefined)} />
  return (
    <Screen title={t('managed.title')} back={back} isBusy={busy}>
      <p>{t('managed.hint')}</p>
      {running && <p>{t('changes.error.changes_busy')}</p>}
      {failure && <p role="alert" className={styles['alert']}>{t(failure)} <Button variant="ghost" disabled={busy} onClick={reload}>{t('common.retry')}</Button></p>}
      {notice && <p role="status">{t(notice)}</p>}
      <ul className={styles['list']}>
        {views?.map((view) => (
          <li key={view.rootId}>
            <Worktree view={view} />
            <div className={styles['actions']}>
              <Button variant="ghost" disabled={!view.capabilities.view} onClick={() => open(view.rootId)}>{t('managed.view')}</Button>
              {view.capabilities.review && <Button variant="ghost" disabled={isBlocked} onClick={() => void review(view.rootId)}>{t('managed.reviewAction')}</Button>}
              {view.capabilities.integrate && <Button variant="ghost" disabled={isBlocked} onClick={() => void inspect(view.rootId, false)}>{t('managed.integrate')}</Button>}
              {view.capabilities.remove && <Button variant="ghost" disabled={isBlocked} onClick={() => void inspect(view.rootId, true)}>{t('managed.remove')}</Button>}
              {view.capabilities.recover && (
                <Button
                  variant="ghost"
                  disabled={isBlocked}
                  onClick={() => void act(async (signal) => {
                    await requirePeer(peer).call('worktrees.recover', { target, id: view.rootId }, { signal, timeoutMs: WORKTREE_MS })
                    // Gives no notice; the list that act reloads shows how the working copy
                    // stands.
                    return undefined
                  })}
                >
                  {t('managed.recover')}
                </Button>
              )}
            </div>
            {asked?.rootId === view.rootId && (
              <Question
                {...asked}
                isBlocked={isBlocked}
                cancel={() => ask(undefined)}
                confirm={() => void act(async (signal) => {
                  await changeWorktree(requirePeer(peer), target, asked.record, asked.removes, signal)
                  // Reached only once the merge has gone through, as changeWorktree throws
                  // otherwise.
                  if (!asked.removes) integrated()
                  return asked.removes ? 'managed.removed' : 'managed.integrated'
                })}
              />
            )}
          </li>
        ))}
      </ul>
      {more && <Button variant="ghost" onClick={more}>{t('changes.refs.more')}</Button>}
      {(topicId !== undefined || conversationKey.startsWith('group:')) && (
        <Button variant="secondary" loading={isCreating} disabled={isBlocked || !head} onClick={() => void create()}>{t('managed.create')}</Button>
      )}
    </Screen>
  )
}

function Worktree({ view: { name, path, branch, isMain, managed, locked, prunable, capabilities } }: { view: WorktreeView }) {
  const t = useT()
  const isFixed = !isMain && !capabilities.integrate && !capabilities.remove
  // A managed copy that isn't ready shows its state before anything else. Of the rest only fixed
  // ones get a word, by the first that holds: locked, then prunable, then managed. A copy both
  // locked and prunable thus reads as locked.
  const state = managed && managed.state !== 'ready' ? t(`managed.state.${managed.state}`)
    : isFixed ? t(locked ? 'managed.locked' : prunable ? 'managed.unavailable' : managed ? 'managed.otherScope' : 'managed.external')
    : undefined
  return (
    <div title={path} className={styles['worktree']}>
      <Icon name={isMain ? 'folder' : 'box'} size={16} />
      <strong>{name}</strong>
      <span>{[isMain && t('managed.main'), branch ?? t('changes.repo.detached'), state].filter(Boolean).join(' · ')}</span>
    </div>
  )
}

/** Says what will happen, or why it can't. */
function Question({ record, removes, isBlocked, cancel, confirm }: Asked & { isBlocked: boolean; cancel: () => void; confirm: () => void }) {
  const t = useT()
  // Anything but true counts as dirty, an unknown state too. Removing needs a clean copy, and so
  // does merging one without a task. Merging a task's copy doesn't: clean false with a taskId and
  // removes false gives isDirty false.
  const isDirty = record.clean !== true && (removes || record.taskId === undefined)
  // When both the source folder and the copy are dirty, the folder is named first. A removal
  // doesn't look at the source folder.
  const obstacle = !removes && record.sourceClean !== true ? 'managed.sourceDirty' : isDirty ? 'managed.commitFirst' : undefined
  return (
    <div role="group" className={styles['question']}>
      <p>{t(removes ? 'managed.removeHint' : record.taskId === undefined ? 'managed.integrateHint' : 'managed.commitIntegrateHint')}</p>
      {!removes && <p>{t('managed.destination', { path: record.integrationPath ?? record.sourcePath })}</p>}
      {obstacle && <p className={styles['alert']}>{t(obstacle)}</p>}
      <div className={styles['actions']}>
        <Button variant="secondary" autoFocus disabled={isBlocked} onClick={cancel}>{t('common.cancel')}</Button>
        <Button danger={removes} disabled={isBlocked || obstacle !== undefined} onClick={confirm}>{t(removes ? 'managed.remove' : 'managed.integrate')}</Button>
      </div>
    </div>
  )
}

/** What was read last stays while it is read anew. */
function useWorktreeViews({ conversationKey, topicId }: ChangesTarget) {
  const { peer } = useRpc()
  const [limit, setLimit] = useState(20)
  // The number itself means nothing; changing it makes the effect read again.
  const [round, setRound] = useState(0)
  const [read, setRead] = useState<{ views?: readonly WorktreeView[]; hasMore?: boolean; error?: TextKey }>({})
  const reload = useCallback(() => setRound((last) => last + 1), [])
  useRpcEvent('changes.changed', (event) => {
    if (event.reason === 'folder' && event.conversationKey === conversationKey) reload()
  })
  // Cleanup aborts the earlier request before the next one begins, so a late answer can't replace
  // a newer one.
  useEffect(() => {
    const request = new AbortController()
    const { signal } = request
    // Without a peer nothing is read until one arrives, since peer is a dependency. An answer
    // replaces all of read and so clears an old error; a failure keeps the views and adds its
    // error, and a lost connection changes nothing.
    void peer?.call('worktrees.views', { target: { conversationKey, topicId }, limit }, { signal, timeoutMs: READ_MS }).then(
      ({ items, nextBefore }) => !signal.aborted && setRead({ views: items, hasMore: nextBefore !== null }),
      (error: unknown) => !signal.aborted && !isDisconnected(error) && setRead((last) => ({ ...last, error: changesErrorKey(error) })),
    )
    return () => request.abort()
  }, [peer, conversationKey, topicId, limit, round])
  // Up to 20 views are read at first and 50 after one press; then more is undefined even if others
  // remain.
  return { ...read, reload, more: read.hasMore && limit < 50 ? () => setLimit(50) : undefined }
}
