/*
 * Puts together the changes pane from three sources: usePaneState says which screen, scope, root
 * and run are chosen, useChangesSource gives the folder's status and files, and useTurn gives what
 * one run changed. From these it derives the scope that can really be shown, since a folder
 * without a repository falls back to the turn. The refs and worktrees screens replace the whole
 * pane; otherwise ReviewArea wraps the bars, the notices and the body of the scope. Children
 * report back through refresh and the pane's own functions.
 */
import { isGenerated } from '#contract/changes/generated.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'

import { Button, IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import styles from './ChangesPane.module.css'
import { Empty, Reading } from './files/Empty.tsx'
import { BeginRepository } from './gitSetup/BeginRepository.tsx'
import { GitInstallCard } from './gitSetup/GitInstallCard.tsx'
import { HistoryScope } from './history/HistoryScope.tsx'
import { useListView } from './list/useListView.ts'
import { RepoBar } from './pane/RepoBar.tsx'
import { ScopeBar } from './pane/ScopeBar.tsx'
import { useNotice } from './pane/useNotice.ts'
import { usePaneState } from './pane/usePaneState.ts'
import { RefsPanel } from './refs/RefsPanel.tsx'
import { RemoteActions } from './remotes/RemoteActions.tsx'
import { ReviewArea } from './review/ReviewArea.tsx'
import type { NumberedRequest } from './source/useChatChanges.ts'
import { useChangesSource } from './source/useChangesSource.ts'
import { useLatestRun } from './source/useLatestRun.ts'
import { useTurn } from './source/turns.ts'
import { TurnScope } from './turn/TurnScope.tsx'
import { UncommittedScope } from './uncommitted/UncommittedScope.tsx'
import { WorktreesPanel } from './worktrees/WorktreesPanel.tsx'

export interface ChangesPaneProps {
  target: ChangesTarget
  botName: string
  /** What was asked for last. */
  request: NumberedRequest | undefined
  /** Room for the files and the text of one of them side by side. */
  wide: boolean
  /** The Bot works. */
  running: boolean
  /** Says something to the Bot; resolves to whether it was accepted. */
  send?: ((text: string) => Promise<boolean>) | undefined
}

/** Beside a conversation: what was changed in its folders, to be read, committed or taken back. */
export function ChangesPane({ request, target: conversation, botName, wide, running, send }: ChangesPaneProps) {
  const t = useT()
  const pane = usePaneState(request)
  const view = useListView()
  const { notice, tell } = useNotice()
  const { conversationKey } = conversation
  // The root is added if one was chosen; otherwise the target names the conversation alone. The
  // worktrees panel and the turn get the conversation without it, as they don't depend on the
  // chosen root.
  const target = { ...conversation, ...(pane.rootId !== undefined && { rootId: pane.rootId }) }
  const { status, files, isWhole, error, refresh } = useChangesSource(target, pane.scope === 'uncommitted')
  // Undefined both while the status is still unknown and where there is no repository. The scope
  // below tells these apart: until the status is there, the chosen scope stands, so the pane
  // doesn't jump to the turn while it loads.
  const git = status?.git.state === 'repo' ? status.git : undefined
  // A folder without a repository knows nothing but what Bots did.
  const scope = status && !git ? 'turn' : pane.scope
  // The latest run matters just while a turn is shown and no run was chosen; a chosen one takes
  // precedence on the next line.
  const latest = useLatestRun(conversation, scope === 'turn' && pane.runId === undefined)
  const runId = pane.runId ?? latest
  // With no run the id may be null, which is passed on as undefined.
  const { data: turn } = useTurn(runId ?? undefined)

  // Exists for a conversation with one Bot: "dm:b7" gives the botId "b7", with the path of the
  // root that the status describes. A group has no single Bot, so it gets none.
  const place = status && conversationKey.startsWith('dm:') ? { botId: conversationKey.slice('dm:'.length), folder: status.root.path } : undefined

  // Both screens need a repository; if it is gone, the pane falls through to its normal view
  // though the screen is still chosen. These returns stand after all hooks, whose order must be
  // the same in each rendering.
  if (pane.screen === 'refs' && git) {
    return (
      <RefsPanel
        target={target}
        git={git}
        commit={pane.commit}
        running={running}
        back={() => pane.go({ screen: undefined })}
        changed={(isSwitched) => {
          // After a switch, the run or history that was open may not fit what is checked out, so
          // the view goes to the uncommitted changes. The refresh follows any change to the refs,
          // switched or not.
          if (isSwitched) pane.openScope('uncommitted')
          refresh()
        }}
      />
    )
  }
  // The head is passed on just while the main folder is shown, because the status then describes
  // that folder; with another root chosen, git.head would be that root's.
  if (pane.screen === 'worktrees' && git) {
    return (
      <WorktreesPanel
        target={conversation}
        // New ones begin where the main folder stands.
        head={pane.rootId === undefined ? git.head : null}
        running={running}
        back={() => pane.go({ screen: undefined })}
        open={(rootId) => {
          // Choosing the root alters the target, and with it the status and files read above;
          // clearing the screen then leaves the panel for them.
          pane.openRoot(rootId)
          pane.go({ screen: undefined })
        }}
        integrated={() => {
          // What was integrated is now to be seen in the main folder, so the pane goes back to it.
          pane.openRoot(undefined)
          refresh()
        }}
      />
    )
  }
  // Nobody needs to be told about what is committed; a working copy is reviewed where it is decided about.
  const reviewed = scope === 'history' || (status?.root.kind === 'worktree' && scope === 'uncommitted') ? undefined : scope
  // A turn's files come from its own record, and are an empty list until that is read; whether one
  // is generated is told from its path. In the other scopes the files of the source are used as
  // they are.
  const changes = scope === 'turn' ? (turn?.files ?? []).map(({ displayPath }) => ({ display: displayPath, generated: isGenerated(displayPath) })) : files
  // Offered where Git works but the folder has no repository, the folder may be written to, and
  // there is a way to speak to the Bot, which BeginRepository needs. Where Git itself is
  // unavailable, the install card appears instead.
  const canBegin = status?.git.state === 'none' && status.git.reason === 'not_repo' && status.root.role !== 'readonly' && send !== undefined
  // A turn can be shown without a status, since its files don't come from the folder. Elsewhere a
  // missing status shows the error in place of the content, or that it is being read; once there
  // is a status, an error is a line above what is already known.
  const isReadable = status || scope === 'turn'
  return (
    <ReviewArea target={target} scope={reviewed} files={changes} botName={botName} running={running} send={send}>
      {status && (
        <RepoBar status={status} isGroup={conversationKey.startsWith('group:')} openRoot={pane.openRoot} openRefs={() => pane.go({ screen: 'refs' })}>
          {git && (
            <>
              <RemoteActions key={status.root.path} target={target} status={status} disabled={running} refresh={refresh} tell={tell} />
              <IconButton variant="ghost" label={t('managed.title')} title={t('managed.title')} onClick={() => pane.go({ screen: 'worktrees' })}><Icon name="box" size={16} /></IconButton>
            </>
          )}
        </RepoBar>
      )}
      {status?.git.state === 'none' && status.git.reason === 'git_unavailable' && <GitInstallCard onInstalled={refresh} />}
      {git && <ScopeBar scope={scope} open={pane.openScope} counts={{ uncommitted: status?.total, turn: turn?.total }} />}
      {notice && <p role={notice.isError ? 'alert' : 'status'} data-error={notice.isError || undefined} className={styles['notice']}>{t(notice.key)}</p>}
      {error && status && <p role="alert" data-error className={styles['notice']}>{t(error)} <Button variant="ghost" onClick={refresh}>{t('common.retry')}</Button></p>}
      {!isReadable && (error ? (
        <Empty icon="warning" tone="red" title={t('changes.error.title')}>
          <p>{t(error)}</p>
          <Button variant="secondary" onClick={refresh}>{t('common.retry')}</Button>
        </Empty>
      ) : <Reading />)}
      {scope === 'turn' && <TurnScope key={runId} {...{ target: conversation, view, wide, botName, running, runId }} opened={pane.opened} open={pane.open} hint={canBegin && <BeginRepository folder={status.root.name} disabled={running} {...{ botName, send }} />} />}
      {status && git && scope === 'uncommitted' && <UncommittedScope key={status.root.id} {...{ pane, target, place, view, wide, status, git, files, isWhole, refresh, botName, running, send }} />}
      {git && scope === 'history' && <HistoryScope {...{ pane, target, place, view, wide }} head={git.head} />}
    </ReviewArea>
  )
}
