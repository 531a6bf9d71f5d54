import { useContext } from 'react'

import { MarkdownContext } from './MarkdownContext.ts'

/** The number of a footnote in the text. */
export function FootnoteMark({ mark }: { mark: string }) {
  const { prefix } = useContext(MarkdownContext)
  const number = mark.split('-')[0]
  return (
    <sup>
      <a id={`${prefix}mark-${mark}`} href={`#${prefix}note-${number}`} aria-describedby={`${prefix}notes`}>{number}</a>
    </sup>
  )
}
