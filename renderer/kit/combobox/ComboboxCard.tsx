/*
 * Runs the search field and the list of an open combobox. The options and the query go through
 * `useMatches`, and what it returns is shown. Keys and pointer move the active option through the
 * same state, `wanted`, and the search field names that option in `aria-activedescendant`, so the
 * focus needn't move. Choosing and closing are left to the callbacks.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'

import { FloatingCard } from '../floating/FloatingCard.tsx'
import { Icon } from '../Icon.tsx'
import styles from './ComboboxCard.module.css'
import { ComboboxList, optionId } from './ComboboxList.tsx'
import type { ComboboxOption } from './options.ts'
import { useComboboxPosition } from './useComboboxPosition.ts'
import { useMatches } from './useMatches.ts'

export interface ComboboxTexts {
  searchPlaceholder?: string | undefined
  noResultsText?: string | undefined
  moreResultsText: (count: number) => string
}

export interface ComboboxCardProps extends ComboboxTexts {
  anchor: Element
  trigger: Element
  listId: string
  labelId: string
  options: readonly ComboboxOption[]
  value: string
  minWidth: number
  onSelect: (option: ComboboxOption) => void
  onLeave: () => void
  /** Escape: the focus goes back to the trigger. */
  onCancel: () => void
  /** Tab: the focus goes on from the trigger. */
  onTab: () => void
}

/** Lives as long as the list is open, so each opening begins with an empty search. */
export function ComboboxCard({
  anchor,
  trigger,
  listId,
  labelId,
  options,
  value,
  minWidth,
  searchPlaceholder,
  noResultsText,
  moreResultsText,
  onSelect,
  onLeave,
  onCancel,
  onTab,
}: ComboboxCardProps) {
  const [card, setCard] = useState<HTMLDivElement | null>(null)
  // A ref, since only the key handler reads it and a change needs no render.
  const composing = useRef(false)
  const [query, setQuery] = useState('')
  const [wanted, setWanted] = useState<string>()
  useComboboxPosition(trigger, card, minWidth)
  const { shown, remaining } = useMatches(options, query, value)
  const enabled = shown.filter((option) => !option.disabled)
  // Takes the option moved to, else the chosen one while the query is empty, else the first
  // enabled. A value that is disabled or not shown also falls back to the first enabled.
  const active = enabled.find((option) => option.value === (wanted ?? (query === '' ? value : undefined))) ?? enabled[0]
  const activeId = active && optionId(listId, active.value)

  useEffect(() => {
    // Runs on each move and once the card is there; `nearest` leaves an option in full view where
    // it is.
    if (card && activeId) document.getElementById(activeId)?.scrollIntoView({ block: 'nearest' })
  }, [card, activeId])

  const step = (distance: 1 | -1): void => {
    const index = active ? enabled.indexOf(active) : 0
    // Steps among enabled options only and stops at the ends: on the last of three, ArrowDown
    // gives min(3, 2) = 2. With none enabled, index 0 finds nothing and `wanted` stays undefined.
    setWanted(enabled[Math.max(0, Math.min(index + distance, enabled.length - 1))]?.value)
  }
  const pressKey = (event: KeyboardEvent): void => {
    // The default isn't prevented, as the browser still has to move the focus.
    if (event.key === 'Tab') return onTab()
    // While an input method composes, Enter and the arrows belong to it; without this, confirming
    // a word would choose an option. Browsers report 229 for keys such a method handles.
    if (composing.current || event.nativeEvent.isComposing || event.keyCode === 229) return
    const actions: Partial<Record<string, () => void>> = {
      Escape: onCancel,
      // With nothing active this does nothing, yet the default is prevented, so an enclosing form
      // isn't submitted.
      Enter: () => active && onSelect(active),
      ArrowDown: () => step(1),
      ArrowUp: () => step(-1),
    }
    const act = actions[event.key]
    // Letters, Home, End and the like stay with the text field.
    if (!act) return
    event.preventDefault()
    // An enclosing dialog or panel would close as well.
    if (event.key === 'Escape') event.stopPropagation()
    act()
  }

  return (
    <FloatingCard anchor={anchor} onCard={setCard} onLeave={onLeave} className={styles['card']}>
      <div className={styles['search']}>
        <Icon name="search" size={16} />
        <input
          autoFocus
          type="text"
          role="combobox"
          aria-labelledby={labelId}
          aria-expanded
          aria-autocomplete="list"
          aria-controls={listId}
          aria-activedescendant={activeId}
          autoComplete="off"
          spellCheck={false}
          placeholder={searchPlaceholder}
          value={query}
          onChange={(event) => {
            setQuery(event.target.value)
            // Typing drops the earlier move, so a new query starts at its first enabled match.
            setWanted(undefined)
          }}
          onCompositionStart={() => {
            composing.current = true
          }}
          onCompositionEnd={() => {
            composing.current = false
          }}
          onKeyDown={pressKey}
        />
      </div>
      <ComboboxList
        id={listId}
        labelId={labelId}
        options={shown}
        value={value}
        active={active?.value}
        onActiveChange={setWanted}
        onSelect={onSelect}
      />
      <div role="status" className={styles['status']}>
        {shown.length === 0 && noResultsText}
        {remaining > 0 && moreResultsText(remaining)}
      </div>
    </FloatingCard>
  )
}
