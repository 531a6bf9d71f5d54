/*
 * Shows the uncommitted files of a folder with what can be done about them: choose, commit,
 * discard, or send the Bot a message about a Git operation under way. The pane state holds which
 * files are excluded, and both the selection in the list and the paths for the commit box come
 * from it, so the two agree. A commit or an attempted discard ends in a refresh that the parent
 * provides, with a note about the outcome in the footer. While a Bot is running, files can be read
 * but neither chosen, committed nor discarded.
 */
import { useMemo, useState } from 'react'

import type { DiffHunk } from '#contract/changes/diff.ts'
import type { ChangesGit, ChangesStatus } from '#contract/changes/status.ts'

import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { Empty, Reading } from '../files/Empty.tsx'
import { FilesView, type FilesViewProps } from '../files/FilesView.tsx'
import { SHORT_OID } from '../history/oid.ts'
import type { PaneState } from '../pane/usePaneState.ts'
import { useNotice } from '../pane/useNotice.ts'
import type { FileRow } from '../source/fileRow.ts'
import { CommitBox } from './CommitBox.tsx'
import { DiscardDialog } from './DiscardDialog.tsx'
import { FolderNotes } from './FolderNotes.tsx'
import styles from './Uncommitted.module.css'

type Repository = Extract<ChangesGit, { state: 'repo' }>

export interface UncommittedScopeProps extends Pick<FilesViewProps, 'target' | 'place' | 'files' | 'view' | 'wide'> {
  pane: PaneState
  status: Omit<ChangesStatus, 'files'>
  git: Repository
  /** All files are there that will be. */
  isWhole: boolean
  refresh: () => void
  botName: string
  running: boolean
  /** Says something to the Bot. */
  send?: ((text: string) => Promise<boolean>) | undefined
}

const versions = { scope: 'uncommitted' } as const

/** What a folder holds that no commit does: to be read, committed or taken back. */
export function UncommittedScope({ pane, status, git, isWhole, refresh, botName, running, send, ...view }: UncommittedScopeProps) {
  const t = useT()
  const { files, target } = view
  const { excluded, exclude } = pane
  const [asked, ask] = useState<{ file: FileRow; hunk?: DiffHunk | undefined }>()
  const [commit, setCommit] = useState<{ oid: string; subject: string }>()
  const { notice, tell } = useNotice()
  const isEditable = git.writable && !running
  const keys = useMemo(() => files.map(({ key }) => key), [files])
  // Exclusion is what is remembered, not choice, so a file that appears later is included at once.
  // Keys a, b and c with b excluded give a and c.
  const included = useMemo(() => keys.filter((key) => !excluded.has(key)), [keys, excluded])
  // Undefined takes the selection away where the folder can't be written; while a Bot runs it
  // stays but is disabled.
  const selection = useMemo(
    () => git.writable ? {
      label: t('changes.list.include'), chosen: new Set(included), possible: new Set(keys), disabled: running,
      // The list speaks of including, the pane of excluding, hence the reversal.
      choose: (chosen: readonly string[], isIncluded: boolean) => exclude(chosen, !isIncluded),
    } : undefined,
    [git.writable, t, included, keys, running, exclude],
  )
  // No files yet is not the same as no changes, so the clean state has to wait for the whole list.
  // The return stands below the hooks, which must run in the same order on each render.
  if (files.length === 0 && !isWhole) return <Reading />
  // An empty list with overflow set doesn't mean a clean folder, so it gets a warning instead.
  const empty = status.overflow ? <Empty icon="warning" tone="amber" title={t('changes.list.overflow')} /> : (
    <Empty icon="check" tone="green" title={t('changes.empty.clean')}>
      {git.head && <p>{t('changes.empty.head', { oid: git.head.slice(0, SHORT_OID) })}</p>}
      <Button variant="secondary" onClick={() => pane.openScope('history')}>{t('changes.empty.history')}</Button>
    </Empty>
  )
  const footer = (
    <footer className={styles['footer']}>
      {notice && <p role={notice.isError ? 'alert' : 'status'} className={notice.isError ? styles['alert'] : undefined}>{t(notice.key, { name: botName })}</p>}
      {commit && (
        <p role="status" className={styles['done']}>
          <span>{t('changes.commit.done')} <code>{commit.oid.slice(0, SHORT_OID)}</code> {commit.subject}</span>
          <Button variant="ghost" onClick={() => pane.openScope('history')}>{t('changes.commit.view')}</Button>
        </p>
      )}
      {files.length > 0 && (git.writable ? (
        <CommitBox
          target={target}
          botName={botName}
          paths={included}
          total={files.length}
          needsAuthor={status.author === null}
          isIsolated={git.writesIsolated}
          obstacle={running ? t('changes.readonly.running', { name: botName }) : undefined}
          committed={(oid, message) => {
            // Keeps the first line alone: "Fix typo" followed by a longer body gives "Fix typo".
            setCommit({ oid, subject: message.split('\n', 1)[0] ?? '' })
            // Files left out of this commit are thereby chosen for the next, and the opened one
            // may be gone from the list.
            pane.go({ excluded: new Set(), opened: undefined })
            refresh()
          }}
        />
      ) : <p>{t(`changes.readonly.${git.readOnlyReason ?? 'view'}`)}</p>)}
      {git.operation && !running && send && (
        <Button variant="secondary" onClick={() => void send(t('changes.operation.message')).then((isSent) => tell(isSent ? 'changes.sent' : 'changes.sendBlocked', !isSent))}>
          {t('changes.operation.ask', { name: botName })}
        </Button>
      )}
    </footer>
  )
  return (
    <>
      <FilesView
        {...view}
        versions={versions}
        total={Math.max(status.total, files.length)}
        opened={pane.opened}
        open={pane.open}
        selection={selection}
        discard={isEditable ? (file, hunk) => ask({ file, hunk }) : undefined}
        header={<FolderNotes git={git} role={status.root.role} conflicts={files.filter((file) => file.status === 'conflicted').length} />}
        empty={empty}
        footer={footer}
      />
      {asked && (
        <DiscardDialog
          {...asked}
          target={target}
          close={(result) => {
            // The dialog closes in either case. A cancelled question ends here; after a failed
            // discard the list is read again just as after a successful one.
            ask(undefined)
            if (!result) return
            tell(result.key, result.isError)
            refresh()
          }}
        />
      )}
    </>
  )
}
