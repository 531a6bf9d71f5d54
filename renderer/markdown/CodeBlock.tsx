/*
 * Shows a block of code with its language and a copy button, and colours it even while it is still
 * growing. useColors keeps the last finished colouring together with the exact code it was made
 * from. CodeBlock draws that tree for the part it covers and appends the rest as plain text, so
 * new text never waits for the highlighter.
 */
import type { Root, RootContent } from 'hast'
import { memo, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'

import { IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import styles from './CodeBlock.module.css'
import { highlight } from './highlight.ts'

interface Colored {
  code: string
  tree: Root | undefined
}

/** More than this stays in one colour, and growing code is coloured anew at most so often. */
const MAX_LENGTH = 50_000
const PAUSE_MS = 120

export const CodeBlock = memo(({ language, code }: { language: string; code: string }) => {
  const t = useT()
  const colored = useColors(language, code)
  const [copied, setCopied] = useState(false)
  const copy = async (): Promise<void> => {
    await navigator.clipboard.writeText(code)
    setCopied(true)
  }
  // What came since the last colouring follows in one colour, so that nothing changes back.
  const isCurrent = colored?.tree !== undefined && code.startsWith(colored.code)
  return (
    <figure className={styles['block']}>
      <figcaption className={styles['bar']}>
        <span>{language}</span>
        <IconButton
          variant="ghost"
          label={t(copied ? 'markdown.copied' : 'markdown.copyCode')}
          className={styles['copy']}
          onClick={() => void copy().catch(() => setCopied(false))}
          onBlur={() => setCopied(false)}
          onPointerLeave={() => setCopied(false)}
        >
          <Icon name={copied ? 'check' : 'copy'} size={14} />
        </IconButton>
      </figcaption>
      <pre className={styles['code']}>
        <code>
          {isCurrent && colored.tree?.children.map(drawColors)}
          {isCurrent ? code.slice(colored.code.length) : code}
        </code>
      </pre>
    </figure>
  )
})

function useColors(language: string, code: string): Colored | undefined {
  const [colored, setColored] = useState<Colored>()
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // As an effect event it reads the code of the latest render when the timer fires, not that of
  // the render which started the timer. The timer is forgotten before the await, so code that
  // grows during the highlighting can already start the next one.
  const color = useEffectEvent(async () => {
    timer.current = undefined
    setColored({ code, tree: await highlight(language.toLowerCase(), code) })
  })
  const isOutdated = language !== '' && code.length <= MAX_LENGTH && colored?.code !== code
  // A running timer is kept, so steady growth can't put the colouring off: with new text every 50
  // ms it still comes 120 ms after the timer was set. The first colouring waits 0 ms. Both colored
  // and code are dependencies because isOutdated may stay true while they change.
  useEffect(() => {
    if (isOutdated) timer.current ??= setTimeout(() => void color(), colored ? PAUSE_MS : 0)
  }, [isOutdated, colored, code])
  // This stands apart because a cleanup in the effect above would cancel the timer at every change
  // of the code.
  useEffect(() => () => {
    clearTimeout(timer.current)
    timer.current = undefined
  }, [])
  return colored
}

/**
 * Builds React nodes instead of inserting HTML; nodes other than text and elements are dropped.
 */
function drawColors(node: RootContent, key: number): ReactNode {
  if (node.type === 'text') return node.value
  if (node.type !== 'element') return null
  const { className } = node.properties
  return <span key={key} data-code={Array.isArray(className) ? className.join(' ') : undefined}>{node.children.map(drawColors)}</span>
}
