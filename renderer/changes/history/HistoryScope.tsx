/*
 * Shows the commits of a folder or the files of one of them, as pane.commit decides. Both sides
 * read through the same hook, which keeps the last answer on screen during another read and offers
 * a retry. Picking a commit hands it to pane.openCommit, and the back button calls that with
 * undefined to return to the list. A moved head makes the list read again, while the files of a
 * commit depend on its oid and aren't told of the head.
 */
import { useCallback, useEffect, useMemo, useState } from 'react'

import type { ChangeCommit } from '#contract/changes/historyMethods.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'

import { isDisconnected, useRpc } from '../../base/rpc.ts'
import { dayOf, messageClock, messageDateTime } from '../../common/timeLabels.ts'
import { useToday } from '../../common/useToday.ts'
import { Button, IconButton } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT, useTexts } from '../../kit/texts.ts'
import { Empty, Reading } from '../files/Empty.tsx'
import { FilesView, type FilesViewProps } from '../files/FilesView.tsx'
import type { PaneState } from '../pane/usePaneState.ts'
import { type FileRow, fromChangeFile } from '../source/fileRow.ts'
import styles from './History.module.css'
import { SHORT_OID } from './oid.ts'

const READ_MS = 30_000
const MAX_COMMITS = 50
const MAX_FILES = 2000

export interface HistoryScopeProps extends Pick<FilesViewProps, 'target' | 'place' | 'view' | 'wide'> {
  pane: PaneState
  /** The commit that the folder stands at; another one makes the list old. */
  head: string | null
}

/** The newest commits, and what each of them changed. */
export function HistoryScope({ pane, head, ...view }: HistoryScopeProps) {
  // The key gives each commit a fresh component, so the files of the one before can't stand under
  // the new one's title while it is read.
  if (pane.commit) return <CommitFiles key={pane.commit.oid} {...view} pane={pane} commit={pane.commit} />
  return <Commits target={view.target} head={head} open={pane.openCommit} />
}

/** What was read last stays while it is read anew, as another function asks for. */
function useReading<Data>(read: (signal: AbortSignal) => Promise<Data> | undefined) {
  // Both may be set: a failed read keeps the data before it, while a successful one replaces the
  // whole state and so clears the failure.
  const [state, setState] = useState<{ data?: Data; failed?: boolean }>({})
  const [round, setRound] = useState(0)
  useEffect(() => {
    const request = new AbortController()
    const { signal } = request
    // Without a peer there is no promise and the state stays as it was; a new peer changes the
    // read function, which runs the effect again. A lost connection isn't counted as a failure, so
    // no error appears for it.
    void read(signal)?.then(
      (data) => !signal.aborted && setState({ data }),
      (error: unknown) => !signal.aborted && !isDisconnected(error) && setState((last) => ({ ...last, failed: true })),
    )
    // Aborts the request when another takes its place or the component goes, and the signal checks
    // above then drop a late answer.
    return () => request.abort()
  }, [read, round])
  return { ...state, retry: () => setRound((last) => last + 1) }
}

function Commits({ target: { conversationKey, topicId, rootId }, head, open }: { target: ChangesTarget; head: string | null; open: (commit: ChangeCommit) => void }) {
  const t = useT()
  const { peer } = useRpc()
  // The hook reads again whenever this function is another one. Made anew on each render it would
  // start a request each time, and each answer would cause the next render.
  const read = useCallback(
    (signal: AbortSignal) => peer?.call('changes.log', { conversationKey, topicId, rootId, limit: MAX_COMMITS }, { signal, timeoutMs: READ_MS }),
    [peer, conversationKey, topicId, rootId],
  )
  const { data, failed, retry } = useReading(read)
  // Whoever commits or pulls elsewhere moves the folder on.
  const [shownHead, setShownHead] = useState(head)
  // Compares during render, so React renders again before it shows the old state. The new head
  // must be stored here, or the condition would stay true and the render would repeat without end.
  if (shownHead !== head) {
    setShownHead(head)
    retry()
  }
  // The skeleton is for the first read alone; later the old list stays, with the alert above it if
  // a read failed.
  if (!data && !failed) return <Reading />
  return (
    <div className={styles['history']}>
      {failed && <p role="alert" className={styles['alert']}>{t('changes.history.error')} <Button variant="ghost" onClick={retry}>{t('common.retry')}</Button></p>}
      {data?.commits.length === 0 && <Empty icon="clock" tone="blue" title={t('changes.history.empty')} />}
      <ul aria-label={t('changes.scope.history')}>
        {data?.commits.map((commit) => (
          <li key={commit.oid}>
            <button type="button" className={styles['commit']} onClick={() => open(commit)}>
              <strong>{commit.subject || commit.oid.slice(0, SHORT_OID)}</strong>
              <CommitFacts commit={commit} />
            </button>
          </li>
        ))}
      </ul>
      {data?.hasMore && <p className={styles['note']}>{t('changes.history.note', { count: MAX_COMMITS })}</p>}
    </div>
  )
}

function CommitFacts({ commit: { oid, author, time, files } }: { commit: ChangeCommit }) {
  const { t, language } = useTexts()
  const today = useToday()
  const date = new Date(time)
  // A commit of today shows just its time, an older one its date too.
  const when = dayOf(date) === today ? messageClock(date, language) : messageDateTime(date, language)
  // The count is left out when the commit doesn't bring a number; 0 is a number and is shown.
  const count = typeof files === 'number' ? ` · ${t('changes.history.files', { count: files })}` : ''
  return <span className={styles['facts']}><code>{oid.slice(0, SHORT_OID)}</code> · {author} · {when}{count}</span>
}

function CommitFiles({ pane, commit, ...view }: Omit<HistoryScopeProps, 'head'> & { commit: ChangeCommit }) {
  const t = useT()
  const { peer } = useRpc()
  const { oid } = commit
  const { conversationKey, topicId, rootId } = view.target
  const read = useCallback(
    (signal: AbortSignal) => peer?.call('changes.status', { conversationKey, topicId, rootId, commit: oid, limit: MAX_FILES }, { signal, timeoutMs: READ_MS })
      .then(({ total, files }) => ({ total, files: files.map(fromChangeFile) })),
    [peer, conversationKey, topicId, rootId, oid],
  )
  const { data, failed, retry } = useReading(read)
  // FilesView builds on this object's identity, so it must stay the same while the oid does.
  const versions = useMemo(() => ({ scope: 'commit', commit: oid }) as const, [oid])
  // The failure is asked first, since a first read that failed has no data either and would
  // otherwise look as if it were still going on.
  const empty = failed ? (
    <Empty icon="warning" tone="red" title={t('changes.history.filesError')}><Button variant="secondary" onClick={retry}>{t('common.retry')}</Button></Empty>
  ) : data ? <Empty icon="file" tone="blue" title={t('changes.history.noFiles')} /> : <Reading />
  return (
    <FilesView
      {...view}
      versions={versions}
      files={data?.files ?? none}
      total={data?.total ?? 0}
      opened={pane.opened}
      open={pane.open}
      header={(
        <header className={styles['header']}>
          <IconButton variant="ghost" label={t('changes.history.back')} title={t('changes.history.back')} onClick={() => pane.openCommit(undefined)}><Icon name="back" size={16} /></IconButton>
          <div><strong>{commit.subject || oid.slice(0, SHORT_OID)}</strong><CommitFacts commit={commit} /></div>
        </header>
      )}
      empty={empty}
    />
  )
}

/**
 * One shared array, because a new one on each render would make FilesView build its rows again
 * while it waits.
 */
const none: readonly FileRow[] = []
