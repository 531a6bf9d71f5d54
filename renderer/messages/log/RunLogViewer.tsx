/*
 * Opens a run's log in a dialog with search, wrapping, copying and a button to reveal the file.
 * The text is cut into rows and searched separately, and both results go to the log body, which
 * sends back the number of columns that fit. The search keeps an index into the matches, and the
 * body scrolls to the match it names. The state of the read decides which message stands below the
 * log and whether copying is possible.
 */
import { useDeferredValue, useMemo, useState } from 'react'
import { createPortal } from 'react-dom'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { actionError } from '../../common/actionError.ts'
import { useAction } from '../../common/useAction.ts'
import { Button, IconButton } from '../../kit/Button.tsx'
import { CloseButton } from '../../kit/CloseButton.tsx'
import { takeCancel } from '../../kit/dialog/takeCancel.ts'
import { useSettingsDialog } from '../../kit/dialog/useSettingsDialog.ts'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { LogBody } from './LogBody.tsx'
import { findInLog, logRows } from './logRows.ts'
import styles from './RunLogViewer.module.css'
import { useWholeLog } from './useWholeLog.ts'

export interface RunLogDetails {
  runId: string
  /** Without it, the log of the whole run. */
  toolCallId?: string | undefined
  /** What was run. */
  command: string
}

/** Opens the whole log of a command. */
export function RunLogButton({ label, ...details }: RunLogDetails & { label?: string | undefined }) {
  const t = useT()
  const { peer } = useRpc()
  // The viewer is mounted only while this is true, so each opening begins with an empty search and
  // no wrapping.
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <button type="button" disabled={!peer} className={styles['open']} onClick={() => setOpen(true)}>{label ?? t('tool.openLog')}</button>
      {isOpen && createPortal(<RunLogViewer {...details} close={() => setOpen(false)} />, document.body)}
    </>
  )
}

export function RunLogViewer({ runId, toolCallId, command, close }: RunLogDetails & { close: () => void }) {
  const t = useT()
  const { peer } = useRpc()
  // Copying and revealing share this state, so an error from either appears in the same place.
  const { busy, error, run } = useAction()
  // The button and the cancel event go through fade; the caller's close, which unmounts the
  // viewer, is handed to the hook.
  const { dialog, closing, close: fade, trapFocus } = useSettingsDialog(close)
  const { text, state, truncated } = useWholeLog(runId, toolCallId)
  const [query, setQuery] = useState('')
  const [wraps, setWraps] = useState(false)
  // Used until the log body has measured itself and reported the real number.
  const [columns, setColumns] = useState(100)
  // An index into the matches, not a place in the text; it means nothing while there are none.
  const [active, setActive] = useState(0)
  // Typing stays quick in a long log because the search may lag behind the field. The matches
  // belong to this value, so the body gets its length and not that of the query.
  const searched = useDeferredValue(query)
  // With wrapping off, 0 keeps each line in one row.
  const rows = useMemo(() => logRows(text, wraps ? columns : 0), [text, wraps, columns])
  const matches = useMemo(() => findInLog(text, searched), [text, searched])
  const step = (by: number): void => {
    // Adding the length keeps the index from going negative: one step back from 0 of 5 gives 4,
    // and one forward from 4 gives 0. Without matches the remainder would be NaN, hence the check.
    if (matches.length > 0) setActive((active + by + matches.length) % matches.length)
  }
  // The tool call id is left out of the request when there is none, which asks for the log of the
  // whole run.
  const reveal = () =>
    run((signal) => requirePeer(peer).call('runs.revealLog', { runId, ...(toolCallId && { toolCallId }) }, { signal }), actionError)
  return (
    <dialog
      ref={dialog}
      tabIndex={-1}
      aria-label={command}
      data-closing={closing || undefined}
      className={styles['viewer']}
      onKeyDown={trapFocus}
      onCancel={(event) => takeCancel(event) && fade()}
    >
      <header>
        <h2 title={command}>{command.replaceAll(/[\r\n]+/g, ' ')}</h2>
        <CloseButton label={t('log.close')} onClick={fade} />
      </header>
      <div className={styles['tools']}>
        <input
          type="search"
          aria-label={t('log.search')}
          placeholder={t('log.search')}
          value={query}
          data-dialog-initial-focus
          onChange={({ target }) => {
            setQuery(target.value)
            // Another query has other matches, perhaps fewer, so the old index could point past
            // their end.
            setActive(0)
          }}
          onKeyDown={({ key, shiftKey }) => key === 'Enter' && step(shiftKey ? -1 : 1)}
        />
        {query && <span role="status">{t('log.matches', { current: matches.length > 0 ? active + 1 : 0, total: matches.length })}</span>}
        <IconButton variant="ghost" label={t('log.previous')} disabled={matches.length === 0} onClick={() => step(-1)}><Icon name="back" size={14} /></IconButton>
        <IconButton variant="ghost" label={t('log.next')} disabled={matches.length === 0} onClick={() => step(1)}><Icon name="chevronRight" size={14} /></IconButton>
        <Button variant="ghost" aria-pressed={wraps} onClick={() => setWraps(!wraps)}>{t('log.wrap')}</Button>
        <Button variant="ghost" disabled={state !== 'done'} onClick={() => void run(() => navigator.clipboard.writeText(text), actionError)}>{t('log.copy')}</Button>
        <Button variant="ghost" disabled={!peer || busy} onClick={() => void reveal()}>{t('log.revealFile')}</Button>
      </div>
      {truncated && <p>{t('log.truncated')}</p>}
      <LogBody text={text} rows={rows} matches={matches} length={searched.length} active={active} onColumns={setColumns} />
      {state === 'reading' && <p role="status">{t('common.loading')}</p>}
      {state === 'done' && text === '' && <p>{t('tool.noOutput')}</p>}
      {(state === 'missing' || state === 'failed') && <p role="alert">{t(state === 'missing' ? 'log.missing' : 'log.error')}</p>}
      {error && <p role="alert">{t(error)}</p>}
    </dialog>
  )
}
