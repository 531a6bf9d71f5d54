/*
 * Puts a read-only CodeMirror editor into a div and keeps its scroll place in the file's reading.
 * The first effect builds the editor from the stored snapshot, and later scrolling writes a new
 * one through `pane`. Zoom goes into a style variable, so that it needs no new editor.
 */
import { EditorState } from '@codemirror/state'
import { EditorView, keymap, lineNumbers } from '@codemirror/view'
import { type CSSProperties, useEffect, useRef } from 'react'

import { codeLook } from './codeLook.ts'
import { languageOf } from './codeLanguages.ts'
import type { ViewerProps } from './viewer.ts'
import styles from './Viewers.module.css'

/** Shows a text with its lines, however long it is: only those in sight are drawn. */
export function CodeViewer({ name, file: { text = '' }, zoom, pane }: ViewerProps) {
  const place = useRef<HTMLDivElement>(null)
  const view = useRef<EditorView>(undefined)
  useEffect(() => {
    // Undefined until a scroll has been stored; the editor then begins at the top.
    const { line } = pane.reading()
    const editor = new EditorView({
      parent: place.current ?? undefined,
      scrollTo: line,
      state: EditorState.create({
        doc: text,
        extensions: [
          lineNumbers(), codeLook, languageOf(name), keymap.of([{ key: 'Mod-a', run: selectAll }]), EditorState.readOnly.of(true),
          EditorView.contentAttributes.of({ 'aria-label': name, 'aria-readonly': 'true', tabindex: '0' }),
        ],
      }),
    })
    view.current = editor
    const { scrollDOM } = editor
    const follow = (): void => pane.update({ x: scrollDOM.scrollLeft, y: scrollDOM.scrollTop, line: editor.scrollSnapshot() })
    // What brings the text to its place is no scrolling of the person's.
    editor.requestMeasure({
      read: () => {},
      write: () => {
        scrollDOM.addEventListener('scroll', follow)
      },
    })
    pane.ready()
    return () => {
      // Taken off before the editor is destroyed, so that the teardown can't overwrite the stored
      // place.
      scrollDOM.removeEventListener('scroll', follow)
      editor.destroy()
      view.current = undefined
    }
  }, [name, text, pane])
  // The editor isn't told of a new `--zoom`, so it is asked to measure itself again.
  useEffect(() => view.current?.requestMeasure(), [zoom])
  const style: CSSProperties & Record<'--zoom', number> = { '--zoom': zoom }
  return <div ref={place} style={style} className={styles['code']} />
}

/** Also what isn't drawn. */
function selectAll(view: EditorView): boolean {
  view.dispatch({ selection: { anchor: 0, head: view.state.doc.length } })
  // True marks the key as handled, which keeps the browser from running its own selection over the
  // drawn lines.
  return true
}
