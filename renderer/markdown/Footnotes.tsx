/*
 * Lists the footnotes below a text, each with one arrow back for every mark that refers to it.
 */
import { useContext } from 'react'

import { useT } from '../kit/texts.ts'
import { drawAll } from './draw.tsx'
import type { Footnote } from './footnotes.ts'
import styles from './Markdown.module.css'
import { TextPrefix } from './TextPrefix.ts'

/** What the numbers in the text refer to, with ways back. */
export function Footnotes({ notes }: { notes: readonly Footnote[] }) {
  const t = useT()
  // Must be the prefix that FootnoteMark reads, or the links miss their ids. A mark links to its
  // part before the dash, so marks[0] has to be the bare number: 2 and 2-2 both lead to note-2.
  const prefix = useContext(TextPrefix)
  return (
    <section aria-labelledby={`${prefix}notes`} className={styles['footnotes']}>
      <h2 id={`${prefix}notes`}>{t('chat.footnotes')}</h2>
      <ol>
        {notes.map(({ node, marks }) => (
          <li key={node.identifier} id={`${prefix}note-${marks[0]}`}>
            {drawAll(node.children)}
            {marks.map((mark) => (
              <a key={mark} href={`#${prefix}mark-${mark}`} aria-label={t('chat.footnoteBack', { reference: mark })}>↩</a>
            ))}
          </li>
        ))}
      </ol>
    </section>
  )
}
