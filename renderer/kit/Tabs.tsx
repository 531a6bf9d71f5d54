/*
 * Draws a strip of tabs whose chosen value is held by the caller: clicks and keys report a value
 * through `onValueChange`, and the next render shows it.
 */
import { type CSSProperties, type KeyboardEvent, useRef } from 'react'

import { classes } from './classes.ts'
import { nameWhenCut } from './nameWhenCut.ts'
import styles from './Tabs.module.css'

export interface TabsProps<Value extends string> {
  label: string
  tabs: readonly { value: Value; label: string; count?: number }[]
  value: Value
  onValueChange: (value: Value) => void
  className?: string
}

export function Tabs<Value extends string>({ label, tabs, value, onValueChange, className }: TabsProps<Value>) {
  const strip = useRef<HTMLDivElement>(null)
  // A value that no tab has gives -1, which is raised to 0, so the keys count from the first tab.
  const selected = Math.max(0, tabs.findIndex((tab) => tab.value === value))
  const style: CSSProperties & Record<`--tab-${string}`, number> = { '--tab-count': tabs.length, '--tab-index': selected }

  const pressKey = (event: KeyboardEvent): void => {
    const last = tabs.length - 1
    // The arrows wrap: with three tabs, ArrowRight on index 2 goes to 0 and ArrowLeft on 0 goes to
    // 2.
    const targets: Partial<Record<string, number>> = {
      ArrowRight: selected === last ? 0 : selected + 1,
      ArrowLeft: selected === 0 ? last : selected - 1,
      Home: 0,
      End: last,
    }
    const index = targets[event.key]
    const tab = index !== undefined && tabs[index]
    // Other keys, and an empty strip, find no tab and keep the browser's own behaviour.
    if (!tab) return
    event.preventDefault()
    onValueChange(tab.value)
    // The strip holds no other buttons, so the index in `tabs` is also the button's.
    strip.current?.querySelectorAll('button')[index]?.focus()
  }

  return (
    <div ref={strip} role="tablist" aria-label={label} style={style} className={classes(styles['tabs'], className)} onKeyDown={pressKey}>
      {tabs.map((tab) => (
        <button
          key={tab.value}
          type="button"
          role="tab"
          aria-selected={tab.value === value}
          tabIndex={tab.value === value ? 0 : -1}
          className={styles['tab']}
          onClick={() => onValueChange(tab.value)}
        >
          <span className={styles['text']} onPointerEnter={nameWhenCut}>{tab.label}</span>
          {tab.count !== undefined && <small className={styles['count']}>{tab.count}</small>}
        </button>
      ))}
    </div>
  )
}
