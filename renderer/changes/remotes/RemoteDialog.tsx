/*
 * Shows the local branch, the remote and the branch there before a push or pull, and lets the
 * person confirm. What is shown and what is passed to sync come from the same snapshot and chosen
 * remote. A refusal is explained in the dialog and disables the confirm button.
 */
import { useState } from 'react'

import type { GitRemotes } from '#contract/changes/historyMethods.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { Button } from '../../kit/Button.tsx'
import { AppSelect } from '../../kit/combobox/AppSelect.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { useT } from '../../kit/texts.ts'
import { SHORT_OID } from '../history/oid.ts'
import styles from './Remotes.module.css'

export type SyncAction = 'push' | 'pull'

export interface RemoteDialogProps {
  action: SyncAction
  /** As it was when the dialog was opened: just that is done. */
  snapshot: GitRemotes
  isBusy: boolean
  obstacle: TextKey | undefined
  close: () => void
  sync: (remote: string, branch: string) => void
}

/** Says what goes where, before it does. */
export function RemoteDialog({ action, snapshot, isBusy, obstacle, close, sync }: RemoteDialogProps) {
  const t = useT()
  const { remotes, upstream, head, branch, writable } = snapshot
  // A single remote is chosen at once. Among several it is the one that the branch follows;
  // without one the name stays empty and nothing can be confirmed until the person picks.
  const [name, setName] = useState(remotes.length === 1 ? (remotes[0]?.name ?? '') : (upstream?.remote ?? ''))
  const remote = remotes.find((each) => each.name === name)
  const host = action === 'push' ? remote?.pushHost : remote?.fetchHost
  const isSupported = (action === 'push' ? remote?.pushSupported : remote?.fetchSupported) ?? false
  const isFollowed = upstream !== null && upstream.remote === name
  // If topic follows work on the chosen remote, the target is work. On a remote that it doesn't
  // follow, the target is a branch with the local name, topic.
  const there = isFollowed ? upstream.branch : branch
  // What is wrong with the remote itself comes before the obstacle from outside. A pull needs the
  // followed remote, while a push may go to another one.
  const refusal = remote && !isSupported ? 'changes.error.changes_remote_unsupported'
    : remote && action === 'pull' && !isFollowed ? 'changes.error.changes_remote_no_upstream'
    : obstacle
  // Also covers cases without a message of their own, such as no chosen remote or a detached head.
  const isAllowed = !refusal && remote !== undefined && writable && head !== null && branch !== null && there !== null
  return (
    <Overlay
      title={t(`changes.remote.${action}Title`)}
      icon="branch"
      tone="blue"
      busy={isBusy}
      close={close}
      footer={(
        <>
          <Button variant="secondary" data-dialog-initial-focus disabled={isBusy} onClick={close}>{t('common.cancel')}</Button>
          <Button loading={isBusy} disabled={!isAllowed && !isBusy} onClick={() => there && sync(name, there)}>{t(`changes.remote.${action}`)}</Button>
        </>
      )}
    >
      {remotes.length > 1 && (
        <AppSelect
          label={t('changes.remote.remote')}
          value={name}
          options={remotes.map((each) => ({ value: each.name, label: each.name, secondary: (action === 'push' ? each.pushHost : each.fetchHost) ?? undefined }))}
          disabled={isBusy}
          change={setName}
        />
      )}
      <dl className={styles['facts']}>
        <dt>{t('changes.remote.localBranch')}</dt>
        <dd>{branch ?? t('changes.repo.detached')} <code>{head?.slice(0, SHORT_OID) ?? '—'}</code></dd>
        {remote && (
          <>
            <dt>{t('changes.remote.target')}</dt>
            <dd>{remote.name}/{there ?? '—'}{host && ` · ${host}`}</dd>
          </>
        )}
      </dl>
      <p>{t(`changes.remote.${action}Body`)}</p>
      {refusal && <p role="status" className={styles['refusal']}>{t(refusal)}</p>}
    </Overlay>
  )
}
