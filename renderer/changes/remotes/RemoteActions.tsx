/*
 * Offers pull and push for the current branch, if the repository has any remotes. The remotes are
 * read when the target or status changes. A button stores the action with the remotes as they are
 * at that moment, and the dialog works from this snapshot until it closes. Confirming runs the
 * sync, after which the dialog closes, the status is refreshed and the outcome goes to tell.
 */
import { useEffect, useState } from 'react'

import type { GitRemotes } from '#contract/changes/historyMethods.ts'
import type { ChangesStatus } from '#contract/changes/status.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { isDisconnected, requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { IconButton } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { changesErrorKey } from '../source/errors.ts'
import { RemoteDialog, type SyncAction } from './RemoteDialog.tsx'
import styles from './Remotes.module.css'

const READ_MS = 30_000
const SYNC_MS = 200_000

export interface RemoteActionsProps {
  target: ChangesTarget
  status: Omit<ChangesStatus, 'files'>
  /** The folder is in use. */
  disabled: boolean
  refresh: () => void
  /** What came of it, for the line below the bar. */
  tell: (key: TextKey | undefined, isError?: boolean) => void
}

/** Sends the branch to another computer, and takes what is new there. */
export function RemoteActions({ target, status, disabled, refresh, tell }: RemoteActionsProps) {
  const t = useT()
  const { peer } = useRpc()
  const { conversationKey, topicId, rootId } = target
  const [remotes, setRemotes] = useState<GitRemotes>()
  const [asked, ask] = useState<{ action: SyncAction; snapshot: GitRemotes }>()
  const { busy, run } = useAction()
  // Runs again with each new status object, so a refresh that brings one also reads the remotes
  // anew. The caller must keep tell the same between renders, or each render would start another
  // read.
  useEffect(() => {
    const request = new AbortController()
    const { signal } = request
    void peer?.call('changes.remotes', { conversationKey, topicId, rootId }, { signal, timeoutMs: READ_MS }).then(
      (found) => !signal.aborted && setRemotes(found),
      (error: unknown) => !signal.aborted && !isDisconnected(error) && tell(changesErrorKey(error), true),
    )
    return () => request.abort()
  }, [peer, conversationKey, topicId, rootId, status, tell])
  if (!remotes || remotes.remotes.length === 0) return null

  // Writing needs the primary root, a repository that is writable, and remotes that are reported
  // as writable. One of them missing disables both buttons.
  const isReadOnly = status.root.role !== 'primary' || (status.git.state === 'repo' && !status.git.writable) || !remotes.writable
  // The first reason that applies wins, and it both disables the buttons and completes their
  // titles. Read-only comes first, as waiting doesn't change it.
  const reason = isReadOnly ? t('changes.repo.readonly') : disabled ? t('changes.error.changes_busy') : busy ? t('changes.remote.working') : undefined
  const sync = async (action: SyncAction, remote: string, remoteBranch: string, { head, branch }: GitRemotes): Promise<void> => {
    // Without a head or a current branch there is nothing to send or to update.
    if (!head || !branch) return
    // Clears the notice of an earlier action, so it doesn't stand there while this one runs.
    tell(undefined)
    const result = await run(async (signal) => {
      try {
        await requirePeer(peer).call('changes.sync', { conversationKey, topicId, rootId, action, remote, remoteBranch, head, branch }, { signal, timeoutMs: SYNC_MS })
        return { key: action === 'push' ? 'changes.remote.pushed' : 'changes.remote.pulled', isError: false } as const
      } catch (error) {
        // Caught inside the action, so a failure comes back as an ordinary result and reaches the
        // line below the bar, since the dialog closes either way.
        return { key: changesErrorKey(error), isError: true }
      }
    })
    ask(undefined)
    refresh()
    if (result) tell(result.key, result.isError)
  }
  const button = (action: SyncAction) => {
    const name = t(`changes.remote.${action}`)
    return (
      <IconButton variant="ghost" label={name} title={reason ? `${name} · ${reason}` : name} disabled={reason !== undefined} onClick={() => ask({ action, snapshot: remotes })}>
        <Icon name="arrow" size={16} className={styles[action]} />
      </IconButton>
    )
  }
  return (
    <div role="group" aria-label={t('changes.remote.toolbar')} className={styles['toolbar']}>
      {button('pull')}
      {button('push')}
      {asked && (
        <RemoteDialog
          {...asked}
          isBusy={busy}
          obstacle={disabled ? 'changes.error.changes_busy' : status.total > 0 ? 'changes.error.changes_remote_dirty' : undefined}
          close={() => ask(undefined)}
          sync={(remote, branch) => void sync(asked.action, remote, branch, asked.snapshot)}
        />
      )}
    </div>
  )
}
