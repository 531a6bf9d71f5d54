/*
 * Draws a Markdown file in a scroller that opens at the place kept in the pane's reading and
 * reports each later move back to it.
 */
import { type CSSProperties, useEffect } from 'react'

import { Markdown } from '../../markdown/Markdown.tsx'
import { useKeptScroll } from './useKeptScroll.ts'
import type { ViewerProps } from './viewer.ts'
import styles from './Viewers.module.css'

/** Shows Markdown as it is meant. Nothing in it runs, and no picture is fetched. */
export function TextViewer({ name, file: { text = '' }, zoom, pane }: ViewerProps) {
  const { scroller, restore, onScroll } = useKeptScroll(pane)
  // Effects run after the content is in the page; restoring before that would be clamped to an
  // empty scroller's height.
  useEffect(() => {
    restore()
    pane.ready()
  }, [restore, pane])
  const style: CSSProperties & Record<'--zoom', number> = { '--zoom': zoom }
  return (
    <div ref={scroller} role="article" aria-label={name} tabIndex={0} style={style} className={styles['scroller']} onScroll={onScroll}>
      <div className={styles['text']}><Markdown text={text} /></div>
    </div>
  )
}
