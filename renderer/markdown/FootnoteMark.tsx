import { useContext } from 'react'

import { TextPrefix } from './TextPrefix.ts'

/** The number of a footnote in the text. */
export function FootnoteMark({ mark }: { mark: string }) {
  const prefix = useContext(TextPrefix)
  const number = mark.split('-')[0]
  return (
    <sup>
      <a id={`${prefix}mark-${mark}`} href={`#${prefix}note-${number}`} aria-describedby={`${prefix}notes`}>{number}</a>
    </sup>
  )
}
