import type { RootContent } from 'mdast'
import { memo, useId, useMemo } from 'react'

import { draw } from './draw.tsx'
import { Footnotes } from './Footnotes.tsx'
import { numberFootnotes } from './footnotes.ts'
import styles from './Markdown.module.css'
import { MarkdownContext } from './MarkdownContext.ts'
import { createParser } from './parse.ts'

export interface MarkdownProps {
  text: string
  /** Names that count as mentions after an at sign. */
  mentionNames?: readonly string[] | undefined
  /** Whose message it is, and which one: needed by what the brain fetches or opens for it. */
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
  const { notes, marks } = useMemo(() => numberFootnotes(blocks), [blocks])
  const context = useMemo(() => ({ prefix, botId, messageId, settled }), [prefix, botId, messageId, settled])
  return (
    <MarkdownContext value={context}>
      <div className={styles['markdown']}>
        {blocks.map(({ node }, index) => <DrawnBlock key={index} node={node} marks={marks[index] ?? ''} />)}
        {notes.length > 0 && <Footnotes notes={notes} />}
      </div>
    </MarkdownContext>
  )
}

/** Drawn again only when it changed itself, or when the numbers of its footnotes did. */
const DrawnBlock = memo(({ node, marks }: { node: RootContent; marks: string }) => draw(node, marks.split(' ').values()))
