/*
 * Shows the files one run changed and lets them be restored. Control passes through three
 * components: the first decides whether there is a run, the second reads it, and the third has the
 * data and can call its hooks without checking for it. The run id comes from the caller, so a
 * newer run appears when the caller passes its id.
 */
import { type ReactNode, useMemo } from 'react'

import type { ChangesTurn } from '#contract/changes/turn.ts'

import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { Empty, Reading } from '../files/Empty.tsx'
import { FilesView, type FilesViewProps } from '../files/FilesView.tsx'
import { RestoreBar } from '../restore/RestoreBar.tsx'
import { useRestoring } from '../restore/useRestoring.ts'
import { fromTurnFile } from '../source/fileRow.ts'
import { useTurn } from '../source/turns.ts'

export interface TurnScopeProps extends Pick<FilesViewProps, 'target' | 'view' | 'opened' | 'open' | 'wide'> {
  botName: string
  /** Null when no run has changed anything; not there while that isn't known. */
  runId: string | null | undefined
  running: boolean
  /** Below the words that nothing was changed. */
  hint?: ReactNode
}

/** What one run changed. It stays as the person left it while Bots go on. */
export function TurnScope({ runId, ...scope }: TurnScopeProps) {
  const t = useT()
  if (runId) return <TurnOfRun {...scope} runId={runId} />
  if (runId === undefined) return <Reading />
  return <Empty icon="eye" tone="blue" title={t('changes.empty.turn', { name: scope.botName })}>{scope.hint}</Empty>
}

function TurnOfRun({ runId, ...scope }: TurnScopeProps & { runId: string }) {
  const t = useT()
  const { data, error, reload } = useTurn(runId)
  // Data comes before the error, so changes already read stay visible should a later reading fail.
  if (data) return <Turn {...scope} runId={runId} turn={data} />
  if (!error) return <Reading />
  return (
    <Empty icon="warning" tone="red" title={t('changes.turn.error')}>
      <Button variant="secondary" onClick={reload}>{t('common.retry')}</Button>
    </Empty>
  )
}

function Turn({ botName, runId, running, turn, ...view }: TurnScopeProps & { runId: string; turn: ChangesTurn }) {
  const t = useT()
  const { total, restoredCount } = turn
  const files = useMemo(() => turn.files.map(fromTurnFile), [turn])
  // The file keys are the paths of the turn, and it is these that useRestoring gets. The memos
  // keep both lists the same until the turn is read anew.
  const paths = useMemo(() => files.map(({ key }) => key), [files])
  const { restoring, selection, chosen } = useRestoring(view.target, runId, paths, running)
  const versions = useMemo(() => ({ scope: 'turn', runId }) as const, [runId])
  // An empty list has two meanings: with a restoredCount above zero everything was restored,
  // otherwise the run changed nothing.
  return (
    <FilesView
      {...{ ...view, versions, files, total, selection }}
      place={turn.botId === null ? undefined : { botId: turn.botId }}
      empty={<Empty icon={restoredCount ? 'undo' : 'eye'} tone="blue" title={restoredCount ? t('checkpoint.allRestored') : t('changes.empty.turn', { name: botName })} />}
      footer={restoring && (
        <RestoreBar restoring={restoring} chosen={chosen} isPossible={selection !== undefined && selection.possible.size > 0} hasFiles={files.length > 0} running={running} />
      )}
    />
  )
}
