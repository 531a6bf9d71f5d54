/*
 * Lists the release notes in the language of the interface, in a section labelled by its own
 * heading.
 */
import { useId } from 'react'

import type { ReleaseNotes } from '#contract/desktop/updates.ts'

import { useTexts } from '../kit/texts.ts'
import styles from './updates.module.css'

export function UpdateNotes({ notes }: { notes: ReleaseNotes }) {
  const { t, language } = useTexts()
  // Differs for each instance, so panel and notice can show notes on the same page.
  const headingId = useId()
  return (
    <section aria-labelledby={headingId} className={styles['notes']}>
      <h3 id={headingId}>{t('appMenu.update.notes')}</h3>
      <ul>{notes[language].map((line, index) => <li key={index}>{line}</li>)}</ul>
    </section>
  )
}
