/*
 * Gives the code editor its look as one extension, made of a frame theme and token colours. Both
 * name CSS variables instead of fixed colours, so a change of theme needs no new editor state.
 */
import { HighlightStyle, syntaxHighlighting } from '@codemirror/language'
import { EditorView } from '@codemirror/view'
import { tags } from '@lezer/highlight'

/** The page's own colours, which follow its theme by themselves. */
const frame = EditorView.theme({
  '&': { height: '100%', backgroundColor: 'var(--bg)', color: 'var(--text)' },
  '&.cm-focused': { outline: 'none' },
  '.cm-scroller': { fontFamily: 'var(--font-mono)', lineHeight: '1.55' },
  '.cm-content': { padding: '12px 0', caretColor: 'var(--text2)' },
  '.cm-gutters': { border: '0', backgroundColor: 'var(--bg)', color: 'var(--text2)' },
  '.cm-lineNumbers .cm-gutterElement': { padding: '0 12px 0 20px' },
})

/**
 * Plain variable names have no rule and keep the frame's text colour; only their special,
 * definition and standard forms are coloured.
 */
const words = HighlightStyle.define([
  { tag: [tags.comment, tags.meta], color: 'var(--text2)' },
  { tag: [tags.keyword, tags.bool, tags.null, tags.atom], color: 'var(--ink-violet)' },
  { tag: [tags.string, tags.regexp], color: 'var(--ink-green)' },
  { tag: [tags.number, tags.special(tags.variableName)], color: 'var(--ink-orange)' },
  { tag: [tags.definition(tags.variableName), tags.tagName, tags.className], color: 'var(--ink-blue)' },
  { tag: [tags.typeName, tags.propertyName, tags.attributeName, tags.standard(tags.variableName)], color: 'var(--ink-teal)' },
])

/**
 * Made once and shared, since it holds no state of a single editor.
 */
export const codeLook = [frame, syntaxHighlighting(words)]
