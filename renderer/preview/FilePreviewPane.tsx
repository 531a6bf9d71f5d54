/*
 * Puts the toolbar, the content, the sheet tabs and the page bar of one file together. Page, sheet
 * and zoom live in the store and outlast this component, while the problem, the facts and the
 * count of attempts belong to it alone. FileContent reports facts and problems upwards: facts
 * bring out the tabs and the page bar, and a problem replaces the content with a message. Trying
 * again mounts a new FileContent, which reads the file afresh.
 */
import { useState } from 'react'

import { isOfficeFormat, previewKind } from '#contract/preview/kind.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { useStore } from '../base/stores/store.ts'
import { Button, IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import { FileContent } from './FileContent.tsx'
import styles from './FilePreviewPane.module.css'
import { OfficeText } from './OfficeText.tsx'
import type { OpenFiles } from './openFiles.ts'
import { PreviewToolbar } from './PreviewToolbar.tsx'
import { SheetTabs } from './SheetTabs.tsx'
import type { FileFacts } from './viewers/viewer.ts'

/**
 * A reason that is not listed here is shown with the general preview.failed.
 */
const reasons: Partial<Record<string, TextKey>> = {
  preview_changed: 'preview.changed',
  preview_missing: 'preview.missing',
  preview_limit: 'preview.limit',
  preview_encoding: 'preview.encoding',
  preview_unsupported: 'preview.unsupported',
}

/** One open file. It is read anew whenever it comes into sight, and shown where the person left it. */
export function FilePreviewPane({ files, fileKey }: { files: OpenFiles; fileKey: string }) {
  const t = useT()
  // Where it is scrolled to is nothing to the bars around it.
  const { name, reopened, page, sheet, zoom } = useStore(files, () => {
    const { name: title, reopened: times, reading } = files.get(fileKey)
    return { name: title, reopened: times, page: reading.page, sheet: reading.sheet, zoom: reading.zoom }
  })
  const { source } = files.get(fileKey)
  // Serves as the key of FileContent, so raising it throws the old one away together with all it
  // holds.
  const [attempt, setAttempt] = useState(0)
  const [problem, setProblem] = useState<string>()
  const [facts, setFacts] = useState<FileFacts>()
  // The facts go as well, since the new reading may find other sheets or another number of pages.
  const tryAgain = (): void => {
    setProblem(undefined)
    setFacts(undefined)
    setAttempt(attempt + 1)
  }
  // The store comes first, because the new FileContent takes its revision and place from there
  // when it mounts.
  const refresh = (): void => {
    files.restart(fileKey)
    tryAgain()
  }
  // Remembers the count of reopenings last dealt with. When it has moved on, a file that shows a
  // problem gets another try, and one that is drawn is left alone. Storing the new count during
  // the render keeps the comparison from being true again and again.
  const [seen, setSeen] = useState(reopened)
  if (seen !== reopened) {
    setSeen(reopened)
    if (problem !== undefined) tryAgain()
  }
  // Pages count from 0: of 5 pages the last is 4, shown as 5, and there the next button is
  // disabled. x and y belonged to the page that is left, so they start over.
  const turnTo = (to: number): void => files.update(fileKey, { page: to, x: 0, y: 0 })
  const kind = previewKind(name)
  // The file is there, and just can't be drawn.
  const hasText = problem === 'preview_failed' && kind !== undefined && isOfficeFormat(kind)
  return (
    <>
      <PreviewToolbar source={source} zoom={zoom} setZoom={(to) => files.update(fileKey, { zoom: to })} refresh={refresh} />
      {problem === undefined ? (
        <FileContent key={attempt} files={files} fileKey={fileKey} page={page} sheet={sheet} zoom={zoom} describe={setFacts} fail={setProblem} />
      ) : (
        <>
          <div role="alert" data-has-text={hasText || undefined} className={styles['failure']}>
            <p>{t(hasText ? 'office.notDrawn' : reasons[problem] ?? 'preview.failed')}</p>
            <Button variant="secondary" onClick={refresh}>{t('common.retry')}</Button>
          </div>
          {hasText && <OfficeText source={source} format={kind} />}
        </>
      )}
      {facts?.sheets && <SheetTabs names={facts.sheets} selected={sheet} select={(index) => files.selectSheet(fileKey, index)} />}
      {facts && facts.total > 0 && (
        <footer className={styles['pages']}>
          <IconButton variant="ghost" label={t('preview.previous')} title={t('preview.previous')} disabled={page <= 0} onClick={() => turnTo(page - 1)}>
            <Icon name="back" size={16} />
          </IconButton>
          <span aria-live="polite">{t('preview.page', { page: page + 1, total: facts.total })}</span>
          <IconButton variant="ghost" label={t('preview.next')} title={t('preview.next')} disabled={page >= facts.total - 1} onClick={() => turnTo(page + 1)}>
            <Icon name="arrow" size={16} />
          </IconButton>
        </footer>
      )}
      {facts && kind && isOfficeFormat(kind) && <p className={styles['notice']}>{t('preview.localNotice')}</p>}
    </>
  )
}
