import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'

import type { ChangesTarget } from '#contract/changes/target.ts'
import type { ChangesTurn } from '#contract/changes/turn.ts'

import { Button } from '../../kit/Button.tsx'
import type { IconName } from '../../kit/Icon.tsx'
import { IconTile, type TileTone } from '../../kit/IconTile.tsx'
import { Skeleton } from '../../kit/Skeleton.tsx'
import { useT } from '../../kit/texts.ts'
import { DiffView, type DiffViewProps } from '../diff/DiffView.tsx'
import { FileList } from '../list/FileList.tsx'
import { FileNotes } from '../review/FileNotes.tsx'
import { RestoreBar } from '../restore/RestoreBar.tsx'
import { useRestoring } from '../restore/useRestoring.ts'
import { useTurn } from '../source/turns.ts'
import type { NumberedRequest } from '../source/useChatChanges.ts'
import type { FileVersions } from '../source/version.ts'
import styles from './TurnScope.module.css'

export interface TurnScopeProps {
  target: ChangesTarget
  botName: string
  /** Null when no run has changed anything; not there while that isn't known. */
  runId: string | null | undefined
  request: NumberedRequest | undefined
  wide: boolean
  running: boolean
}

/** What one run changed. It stays as the person left it while Bots go on. */
export function TurnScope({ runId, ...scope }: TurnScopeProps) {
  const t = useT()
  if (runId) return <TurnOfRun {...scope} runId={runId} />
  if (runId === undefined) return <Reading />
  return <Empty icon="eye" tone="blue" title={t('changes.empty.turn', { name: scope.botName })} />
}

function TurnOfRun({ runId, ...scope }: TurnScopeProps & { runId: string }) {
  const t = useT()
  const { data, error, reload } = useTurn(runId)
  if (data) return <Turn {...scope} runId={runId} turn={data} />
  if (!error) return <Reading />
  return (
    <Empty icon="warning" tone="red" title={t('changes.turn.error')}>
      <Button variant="secondary" onClick={reload}>{t('common.retry')}</Button>
    </Empty>
  )
}

function Turn({ target, botName, runId, request, wide, running, turn }: TurnScopeProps & { runId: string; turn: ChangesTurn }) {
  const t = useT()
  const { files, total, restoredCount } = turn
  const [opened, setOpened] = useState({ number: request?.number, path: request?.path })
  if (request && request.number !== opened.number) setOpened({ number: request.number, path: request.path })
  const open = (path: string | undefined): void => setOpened(({ number }) => ({ number, path }))
  // Chosen once: a file that the Bot adds before it doesn't take its place.
  if (wide && opened.path === undefined && files[0]) open(files[0].path)
  const paths = useMemo(() => files.map(({ path }) => path), [files])
  const { restoring, selection, chosen } = useRestoring(target, runId, paths, running)

  const found = files.findIndex(({ path }) => path === opened.path)
  const index = found < 0 && wide ? 0 : found
  const file = files[index]
  const { conversationKey, topicId } = target
  const path = file?.path
  const versions = useMemo(
    (): FileVersions => ({ conversationKey, ...(topicId !== undefined && { topicId }), path: path ?? '', scope: 'turn', runId }),
    [conversationKey, topicId, path, runId],
  )
  const step = (by: 1 | -1): void => open(files[index + by]?.path ?? path)
  const pressKey = (event: KeyboardEvent): void => {
    const isTyping = event.target instanceof HTMLInputElement && event.target.type !== 'checkbox'
    if (!file || isTyping || event.metaKey || event.ctrlKey || event.altKey) return
    if (event.key === 'j') step(1)
    else if (event.key === 'k') step(-1)
    else if (event.key === 'Escape' && !wide) open(undefined)
    else return
    event.preventDefault()
  }
  const isListShown = wide || !file
  return (
    <div data-wide={wide || undefined} className={styles['turn']} onKeyDown={pressKey}>
      <div hidden={!isListShown} className={styles['files']}>
        {files.length > 0 ? (
          <FileList files={files} total={total} selected={path} open={open} selection={selection} />
        ) : (
          <Empty icon={restoredCount ? 'undo' : 'eye'} tone="blue" title={restoredCount ? t('checkpoint.allRestored') : t('changes.empty.turn', { name: botName })} />
        )}
        {restoring && <RestoreBar restoring={restoring} chosen={chosen} isPossible={selection !== undefined && selection.possible.size > 0} hasFiles={files.length > 0} running={running} />}
      </div>
      {file && <ShownFile {...{ file, versions, index, step }} total={files.length} back={wide ? undefined : () => open(undefined)} />}
    </div>
  )
}

/** Where it stands in place of the list it takes the focus, and gives it back. */
function ShownFile(props: DiffViewProps) {
  const isAlone = props.back !== undefined
  const view = useRef<HTMLDivElement>(null)
  const before = useRef<Element>(null)
  useLayoutEffect(() => {
    if (!isAlone) return
    before.current = document.activeElement
    view.current?.querySelector('button')?.focus({ preventScroll: true })
  }, [isAlone])
  useEffect(
    () => () => {
      if (document.activeElement === document.body && before.current instanceof HTMLElement) before.current.focus({ preventScroll: true })
    },
    [],
  )
  return (
    <div ref={view} className={styles['shown']}>
      <FileNotes file={{ key: props.file.path, display: props.file.displayPath }}><DiffView {...props} /></FileNotes>
    </div>
  )
}

function Reading() {
  const t = useT()
  return <div className={styles['reading']}><Skeleton lines={4} label={t('common.loading')} /></div>
}

function Empty({ icon, tone, title, children }: { icon: IconName; tone: TileTone; title: string; children?: ReactNode }) {
  return (
    <div role="status" className={styles['empty']}>
      <IconTile icon={icon} tone={tone} size="lg" />
      <strong>{title}</strong>
      {children}
    </div>
  )
}
