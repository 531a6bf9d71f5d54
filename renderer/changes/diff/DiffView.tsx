/*
 * Shows one changed file: a header with its actions and its place among the files, and below it
 * the body. Body reads the diff through useDiff and goes down a chain of cases, where the first
 * that fits decides between a banner, a comparison of documents or pictures, and the text. It is
 * keyed by the file, so its answers to "show anyway" start afresh with another one, while the
 * choice to wrap lines is held outside it and isn't reset.
 */
import { useContext, useState } from 'react'

import type { DiffHunk } from '#contract/changes/diff.ts'

import { Button, IconButton } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { Skeleton } from '../../kit/Skeleton.tsx'
import { useT } from '../../kit/texts.ts'
import { PreviewFileButton } from '../../preview/PreviewFileButton.tsx'
import { grouped } from '../../wording/amounts.ts'
import { FilePath, FileStat, FileTag } from '../list/FileParts.tsx'
import { isImage } from '../list/names.ts'
import type { FileRow } from '../source/fileRow.ts'
import type { FileVersions } from '../source/version.ts'
import { DiffText } from './DiffText.tsx'
import styles from './DiffView.module.css'
import { DiffNotesContext } from './notes.ts'
import { OfficeChange } from './OfficeChange.tsx'
import { PictureChange } from './PictureChange.tsx'
import { useDiff } from './useDiff.ts'
import { type FileOpening, type FilesPlace, useOpenFile } from './useOpenFile.ts'

/** Changed lines above which the person is asked first. */
const LARGE_LINES = 10_000

export interface DiffViewProps {
  file: FileRow
  versions: FileVersions
  /** Without one the file can't be opened. */
  place?: FilesPlace | undefined
  /** Its place among the listed files, from 0 on. */
  index: number
  /**
   * At index 2 of 3 files the header says 3 / 3 and the next button is disabled, so `step` isn't
   * called beyond either end.
   */
  total: number
  step: (by: 1 | -1) => void
  /** Back to the list, where that isn't in sight. */
  back?: (() => void) | undefined
  /** Takes back the file's changes, or one of them. */
  discard?: ((hunk?: DiffHunk) => void) | undefined
}

/** What became of one file. */
export function DiffView({ file, versions, place, index, total, step, back, discard }: DiffViewProps) {
  const t = useT()
  const [wraps, setWraps] = useState(false)
  const { file: notes } = useContext(DiffNotesContext)
  // Called here and not in Body, so that the header's button and the banners' action share one
  // opening, with the same busy state and error.
  const opening = useOpenFile(file, place)
  const button = (key: 'back' | 'wrap' | 'open' | 'previous' | 'next') => ({ variant: 'ghost', label: t(`changes.diff.${key}`), title: t(`changes.diff.${key}`) }) as const
  return (
    <section aria-label={file.display} className={styles['view']}>
      <header className={styles['header']}>
        {back && <IconButton {...button('back')} onClick={back}><Icon name="back" size={16} /></IconButton>}
        <FileTag status={file.status} />
        <FilePath path={file.display} />
        <FileStat file={file} />
        <IconButton {...button('wrap')} aria-pressed={wraps} onClick={() => setWraps(!wraps)}><Icon name="menu" size={16} /></IconButton>
        {versions.scope === 'turn' && file.status !== 'deleted' && <PreviewFileButton runId={versions.runId} path={file.key} displayPath={file.display} />}
        {opening.open && (
          <IconButton {...button('open')} disabled={opening.busy} onClick={opening.open}><Icon name="arrow" size={16} data-outwards /></IconButton>
        )}
        {discard && (
          <IconButton variant="ghost" label={t('changes.discard.file', { name: file.display })} title={t('changes.discard.fileTitle')} onClick={() => discard()}>
            <Icon name="undo" size={16} />
          </IconButton>
        )}
        <span className={styles['place']}>{index + 1} / {total}</span>
        <IconButton {...button('previous')} disabled={index <= 0} onClick={() => step(-1)}><Icon name="chevron" size={16} data-up /></IconButton>
        <IconButton {...button('next')} disabled={index >= total - 1} onClick={() => step(1)}><Icon name="chevron" size={16} /></IconButton>
      </header>
      {opening.error && <p role="alert" className={styles['failure']}>{t(opening.error)}</p>}
      {notes}
      <Body key={file.key} {...{ file, versions, wraps, discard, opening }} />
    </section>
  )
}

interface BodyProps extends Pick<DiffViewProps, 'file' | 'versions' | 'discard'> {
  wraps: boolean
  opening: FileOpening
}

/**
 * The order of the cases matters: each return relies on those above it, such as the hunks being
 * looked at only when the file is neither unavailable, binary nor too large.
 */
function Body({ file, versions, wraps, discard, opening }: BodyProps) {
  const t = useT()
  const { data, failed, retry } = useDiff(versions)
  const [isWanted, setWanted] = useState(false)
  // Taken from the file once, when Body mounts. A generated file stays folded until the person
  // agrees.
  const [isOpened, setOpened] = useState(!file.generated)
  // Stays undefined when the file can't be opened, and the banner then has no button.
  const openIt = opening.open && { name: t('changes.diff.open'), run: opening.open }
  // The row's own status is enough here, so this banner doesn't wait for the diff to be read.
  if (file.status === 'command' || data?.unavailable === 'command') return <Banner text={t('changes.diff.command')} action={openIt} />
  if (!data) {
    // A failure is shown only while there is no data. When a later reading fails, the diff that
    // was already there stays in sight.
    if (failed) return <Banner text={t('changes.diff.error')} action={{ name: t('common.retry'), run: retry }} />
    return <div className={styles['reading']}><Skeleton label={t('common.loading')} /></div>
  }
  // The diff's own counts come first, then those of the row, then 0, for each side by itself.
  // 6,000 added and 4,001 removed make 10,001, one more than LARGE_LINES lets through unasked;
  // exactly 10,000 are shown.
  const count = (data.added ?? file.added ?? 0) + (data.removed ?? file.removed ?? 0)
  if (data.unavailable) return <Banner text={t('changes.diff.snapshotMissing')} />
  // Wrapped because OfficeChange gives its handler straight to a button: the click event would
  // otherwise arrive as the hunk to take back. Without an argument the whole file is meant.
  if (data.binary && data.office) return <OfficeChange office={data.office} discard={discard && (() => discard())} />
  if (data.binary) return isImage(file.display) ? <PictureChange versions={versions} status={file.status} /> : <Banner text={t('changes.diff.binary')} action={openIt} />
  if (data.tooLarge) return <Banner text={t('changes.diff.tooLarge', { count: grouped(count) })} action={openIt} />
  if (!isOpened) {
    return <Banner text={t('changes.diff.generated', { count: grouped(count) })} action={{ name: t('changes.diff.showAnyway'), run: () => setOpened(true) }} />
  }
  // Comes after the question about generated files, so a generated file that is also large asks
  // twice.
  if (count > LARGE_LINES && !isWanted) {
    return <Banner text={t('changes.diff.large', { count: grouped(count) })} action={{ name: t('changes.diff.showAll'), run: () => setWanted(true) }} />
  }
  if (data.hunks.length === 0) return <Banner text={t('changes.diff.noText')} />
  // Single hunks can be taken back in modified files only. For others the header's button, which
  // covers the whole file, remains where `discard` is given.
  return <DiffText versions={versions} hunks={data.hunks} wraps={wraps} discard={file.status === 'modified' ? discard : undefined} />
}

/** Says why there is no text, and what can be done. */
function Banner({ text, action }: { text: string; action?: { name: string; run: () => void } | undefined }) {
  return (
    <div role="status" className={styles['banner']}>
      <p>{text}</p>
      {action && <Button variant="secondary" onClick={action.run}>{action.name}</Button>}
    </div>
  )
}
