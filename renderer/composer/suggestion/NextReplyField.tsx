/*
 * Lays a suggestion over the field that is passed in as children, together with a button that
 * accepts it. A suggestion with a completion continues what was typed; one without is shown as a
 * whole text.
 */
import type { ReactNode } from 'react'

import { useT } from '../../kit/texts.ts'
import styles from './NextReplyField.module.css'
import type { Suggestion } from './useNextReply.ts'

/** Shows in the field below it what could be written there. */
export function NextReplyField({ suggestion, typed, children }: { suggestion: Suggestion | undefined; typed: string; children: ReactNode }) {
  const t = useT()
  return (
    <div className={styles['field']}>
      {children}
      {suggestion && <Ghost suggestion={suggestion} typed={typed} label={t(suggestion.completion === undefined ? 'nextReply.label' : 'skillCommands.helpHint')} />}
    </div>
  )
}

/**
 * The visible words are hidden from assistive technology, and the paragraph with the suggestion's
 * id says them instead. With a completion, the typed text is repeated in front so that the rest
 * follows where it ends. Preventing the default on pointer down keeps the focus in the field when
 * the button is pressed.
 */
function Ghost({ suggestion: { text, completion, id, accept }, typed, label }: { suggestion: Suggestion; typed: string; label: string }) {
  const t = useT()
  const hint = t('nextReply.hint')
  return (
    <>
      <div className={styles['ghost']}>
        {completion === undefined ? <span aria-hidden className={styles['text']}>{text}</span> : (
          <span aria-hidden className={styles['text']}><span className={styles['typed']}>{typed}</span>{completion}</span>
        )}
        <button
          type="button"
          tabIndex={-1}
          aria-label={`Tab · ${t('nextReply.accept', { text })}`}
          title={`${text}\n${hint}`}
          className={styles['key']}
          onPointerDown={(event) => event.preventDefault()}
          onClick={accept}
        >
          <kbd>Tab</kbd>
        </button>
      </div>
      <p id={id} className={styles['hidden']}>{`${label} · ${text} · ${hint}`}</p>
    </>
  )
}
