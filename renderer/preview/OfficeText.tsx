/*
 * Asks for the text of an office document one part at a time and draws it as plain paragraphs,
 * headings and tables. The place, made of sheet, offsets and revision, decides what is asked for:
 * the buttons and tabs only change the place, and the effect then sends the request. From the
 * first answer on, each step carries that answer's revision, so that parts of two versions are not
 * mixed. A problem stops all requests until the person tries again.
 */
import { useEffect, useState } from 'react'

import type { OfficeCell, OfficeContent, OfficePreview } from '#contract/office/content.ts'
import type { OfficeFormat } from '#contract/preview/kind.ts'
import type { PreviewSource } from '#contract/preview/methods.ts'
import { RpcError } from '#contract/rpc/errors.ts'

import { useRpc } from '../base/rpc.ts'
import { Button, IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import paneStyles from './FilePreviewPane.module.css'
import styles from './OfficeText.module.css'
import { SheetTabs } from './SheetTabs.tsx'

const READ_MS = 60_000
const CANCEL_MS = 3000
const PAGE = 30

interface Place {
  sheet: number
  /** How far the person is in each sheet. */
  offsets: Readonly<Record<number, number>>
  /** Of the document that is being read. */
  revision: string | undefined
}

/**
 * Without a revision the first request accepts the document as it is.
 */
const beginning: Place = { sheet: 0, offsets: {}, revision: undefined }

/** What is written in a document that can't be drawn, page by page. */
export function OfficeText({ source, format }: { source: PreviewSource; format: OfficeFormat }) {
  const t = useT()
  const { peer } = useRpc()
  const [place, setPlace] = useState(beginning)
  const [shown, setShown] = useState<OfficePreview>()
  const [problem, setProblem] = useState<'changed' | 'failed'>()
  const { sheet, revision } = place
  const offset = place.offsets[sheet] ?? 0
  // Slides come one at a time, rows and blocks by 30.
  const limit = format === 'pptx' ? 1 : PAGE
  // Keeps the first object, so that an equal but new one from the parent doesn't start the request
  // again.
  const [first] = useState(source)
  useEffect(() => {
    // The problem is also among the dependencies, so clearing it sends a request even if the place
    // is the same as before.
    if (!peer || problem) return
    const request = new AbortController()
    const { signal } = request
    // Made anew for each request, so that office.cancel names exactly this one.
    const requestId = crypto.randomUUID()
    // Tells the cleanup whether there is still something to cancel.
    let isOver = false
    peer.call('office.preview', { ...first, requestId, sheet, offset, limit, ...(revision !== undefined && { expectedRevision: revision }) }, { signal, timeoutMs: READ_MS }).then(
      (page) => {
        isOver = true
        setShown(page)
      },
      (error: unknown) => {
        isOver = true
        // Leaving or turning the page aborts the request, and that must not be shown as a problem.
        if (!signal.aborted) setProblem(error instanceof RpcError && error.message === 'office_changed' ? 'changed' : 'failed')
      },
    )
    return () => {
      if (isOver) return
      request.abort()
      // The abort ends the waiting here, and this call names the request to the other side. Nobody
      // waits for its result, so a failure is dropped.
      peer.call('office.cancel', { requestId }, { timeoutMs: CANCEL_MS }).catch(() => {})
    }
  }, [peer, first, sheet, offset, limit, revision, problem])
  if (problem) {
    return (
      <p className={styles['note']}>
        {t(problem === 'changed' ? 'preview.changed' : 'office.previewFailed')}{' '}
        <Button
          variant="ghost"
          onClick={() => {
            // The revision has to go too: with the old one, a changed document would be refused
            // again.
            setPlace(beginning)
            setShown(undefined)
            setProblem(undefined)
          }}
        >
          {t('common.retry')}
        </Button>
      </p>
    )
  }
  if (!shown) return <p role="status" className={paneStyles['loading']}>{t('common.loading')}</p>
  const { total, sheetNames, truncated, content } = shown
  // What follows must be of the same document.
  const go = (change: Partial<Place>): void => setPlace({ ...place, revision: shown.revision, ...change })
  // Each sheet keeps its own offset, so coming back to one finds it where it was left. Of 65 rows
  // the offsets are 0, 30 and 60; at 60 the position reads 61 to 65, and 60 + 30 >= 65 disables
  // the next button.
  const turnTo = (to: number): void => go({ offsets: { ...place.offsets, [sheet]: to } })
  return (
    <>
      <div className={styles['text']}>
        <p className={styles['note']}>{t('office.layoutNotice')}{truncated && ` ${t('office.truncated')}`}</p>
        <Content content={content} offset={offset} />
      </div>
      {sheetNames && <SheetTabs names={sheetNames} selected={sheet} select={(index) => go({ sheet: index })} />}
      <footer className={paneStyles['pages']}>
        <IconButton variant="ghost" label={t('preview.previous')} title={t('preview.previous')} disabled={offset <= 0} onClick={() => turnTo(Math.max(0, offset - limit))}>
          <Icon name="back" size={16} />
        </IconButton>
        <span aria-live="polite">{t('office.position', { start: total === 0 ? 0 : offset + 1, end: Math.min(offset + limit, total), total })}</span>
        <IconButton variant="ghost" label={t('preview.next')} title={t('preview.next')} disabled={offset + limit >= total} onClick={() => turnTo(offset + limit)}>
          <Icon name="arrow" size={16} />
        </IconButton>
      </footer>
    </>
  )
}

/**
 * Only sheets need the offset, to number their rows; slides and blocks are drawn just as they
 * came.
 */
function Content({ content, offset }: { content: OfficeContent; offset: number }) {
  const t = useT()
  if (content.kind === 'xlsx') {
    return content.sheets.map(({ name, rows }) => (rows.length === 0 ? <p key={name}>{t('office.empty')}</p> : <Sheet key={name} rows={rows} offset={offset} />))
  }
  if (content.kind === 'pptx') {
    // A slide with neither title nor text gets the notice that it is empty. With a title alone,
    // the title is enough.
    return content.slides.map(({ title, text }, index) => (
      <article key={index}>{title && <h3>{title}</h3>}{(text ?? !title) && <p>{text ?? t('office.empty')}</p>}</article>
    ))
  }
  if (content.blocks.length === 0) return <p>{t('office.empty')}</p>
  return content.blocks.map((block, index) => {
    if (block.type === 'paragraph') return <p key={index}>{block.text}</p>
    // Levels start below the headings around the document: level 1 is announced as 3. The element
    // stays h3, and only the announced level differs.
    if (block.type === 'heading') return <h3 key={index} aria-level={block.level + 2}>{block.text}</h3>
    return (
      <table key={index}>
        <tbody>{block.rows.map((cells, row) => <tr key={row}>{cells.map((cell, column) => <td key={column}>{cell}</td>)}</tr>)}</tbody>
      </table>
    )
  })
}

/**
 * Rows are numbered as in the whole sheet: at offset 30 the first one is 31.
 */
function Sheet({ rows, offset }: { rows: readonly (readonly OfficeCell[])[]; offset: number }) {
  const t = useT()
  // Rows may differ in length, and the longest sets the header. There must be at least one row,
  // which Content sees to, as Math.max of nothing is -Infinity.
  const columns = Math.max(...rows.map(({ length }) => length))
  return (
    <table>
      <thead>
        <tr>
          <th aria-label={t('office.row')} />
          {Array.from({ length: columns }, (_, column) => <th key={column} scope="col">{columnName(column)}</th>)}
        </tr>
      </thead>
      <tbody>
        {rows.map((cells, row) => (
          <tr key={row}>
            <th scope="row">{offset + row + 1}</th>
            {cells.map((cell, column) => <Cell key={column} value={cell} />)}
          </tr>
        ))}
      </tbody>
    </table>
  )
}

function Cell({ value }: { value: OfficeCell }) {
  const t = useT()
  // null is tested by itself because its typeof is object too, and only real objects carry a
  // formula.
  if (value === null || typeof value !== 'object') return <td>{value === null ? '' : String(value)}</td>
  const { formula, cachedValue } = value
  return <td title={t('office.formula', { formula })}>{cachedValue === undefined ? t('office.noCachedValue') : String(cachedValue)}</td>
}

/**
 * Letters have no zero, hence the -1 before the recursion: 25 gives Z, 26 gives A and A, and 702
 * gives AAA.
 */
const columnName = (index: number): string =>
  (index < 26 ? '' : columnName(Math.floor(index / 26) - 1)) + String.fromCharCode(65 + (index % 26))
