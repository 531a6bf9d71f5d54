import type { RootContent } from 'mdast'
import { memo, useId, useMemo } from 'react'

import { textLanguage } from '../kit/textLanguage.ts'
import { draw } from './draw.tsx'
import { Footnotes } from './Footnotes.tsx'
import { numberFootnotes } from './footnotes.ts'
import { ImageSourceContext } from './ImageSource.ts'
import styles from './Markdown.module.css'
import { createParser } from './parse.ts'
import { TextPrefix } from './TextPrefix.ts'

export interface MarkdownProps {
  text: string
  /** Names that count as mentions after an at sign. */
  mentionNames?: readonly string[] | undefined
  /** Whose message it is, and which one: without them nothing can be loaded for it. */
  botId?: string | undefined
  messageId?: string | undefined
  /** False while more text comes. */
  settled?: boolean | undefined
}

/** Draws a text that a Bot wrote. Nothing in it runs, and nothing is fetched before the person asks for it. */
export function Markdown({ text, mentionNames, botId, messageId, settled }: MarkdownProps) {
  const prefix = useId()
  const names = mentionNames?.join('\n')
  const parse = useMemo(() => createParser(names?.split('\n')), [names])
  const blocks = useMemo(() => parse(text, settled !== false), [parse, text, settled])
  const source = useMemo(
    () => (!botId || !messageId ? null : settled === false ? undefined : { botId, messageId }),
    [botId, messageId, settled],
  )
  const { notes, marks } = useMemo(() => numberFootnotes(blocks), [blocks])
  return (
    <ImageSourceContext value={source}>
      <TextPrefix value={prefix}>
        <div lang={textLanguage(text)} className={styles['markdown']}>
          {blocks.map(({ node }, index) => <DrawnBlock key={index} node={node} marks={marks[index] ?? ''} />)}
          {notes.length > 0 && <Footnotes notes={notes} />}
        </div>
      </TextPrefix>
    </ImageSourceContext>
  )
}

/**
 * Drawn again only when it changed itself, or when the numbers of its footnotes did. Each is read in the direction of its own
 * words, whatever stands around it.
 */
const DrawnBlock = memo(({ node, marks }: { node: RootContent; marks: string }) => {
  const drawn = draw(node, marks.split(' ').values())
  return drawn && <div dir="auto">{drawn}</div>
})
