/*
 * Draws a labelled button that opens a searchable list in a `ComboboxCard`. The caller holds the
 * chosen value; kept here are the wish to be open and the two elements the card is given.
 * Choosing, Escape and a second press go through `close`, which returns the focus to the trigger,
 * while leaving the card closes it without moving the focus.
 */
import { type KeyboardEvent, useId, useState } from 'react'
import { flushSync } from 'react-dom'

import { classes } from '../classes.ts'
import { Icon, type IconName } from '../Icon.tsx'
import styles from './Combobox.module.css'
import { ComboboxCard, type ComboboxTexts } from './ComboboxCard.tsx'
import type { ComboboxOption } from './options.ts'

export interface ComboboxProps extends ComboboxTexts {
  label: string
  options: readonly ComboboxOption[]
  value: string
  onValueChange: (value: string) => void
  /** Shown while no option has the value. */
  placeholder?: string | undefined
  disabled?: boolean | undefined
  id?: string | undefined
  variant?: 'field' | 'pill' | 'badge' | 'subtitle' | undefined
  /**
   * Left out, it is 0 for `field` and 360 for the other variants.
   */
  popupMinWidth?: number | undefined
  hideLabel?: boolean | undefined
  /** Makes the trigger a square that shows just this. */
  triggerIcon?: IconName | undefined
  /** In place of the chosen option's name. */
  triggerLabel?: string | undefined
}

const chevronSizes = { field: 16, pill: 13, badge: 12, subtitle: 12 } as const

export function Combobox({
  label,
  options,
  value,
  onValueChange,
  placeholder,
  disabled = false,
  id,
  variant = 'field',
  popupMinWidth = variant === 'field' ? 0 : 360,
  hideLabel = false,
  triggerIcon,
  triggerLabel,
  ...texts
}: ComboboxProps) {
  const ownId = useId()
  // The ids of the label, the list and its options are built from this, so a passed `id` must be
  // unique in the document.
  const triggerId = id ?? ownId
  const labelId = `${triggerId}-label`
  const listId = `${triggerId}-list`
  // State and not refs, because the card is drawn only once both elements are known, and setting
  // them renders again.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [trigger, setTrigger] = useState<HTMLElement | null>(null)
  const [wantsOpen, setOpen] = useState(false)
  // Drops the wish, or the list would spring open when the control is enabled again. React repeats
  // the render at once, and the condition is then false, so this can't loop.
  if (wantsOpen && disabled) setOpen(false)
  const open = wantsOpen && !disabled
  const chosen = options.find((option) => option.value === value)

  const close = (): void => {
    setOpen(false)
    trigger?.focus({ preventScroll: true })
  }
  const select = (option: ComboboxOption): void => {
    // The list marks such options with `aria-disabled` alone, so their clicks still arrive here.
    if (option.disabled) return
    // Closes first, so a caller that moves the focus in `onValueChange` has the last word.
    close()
    onValueChange(option.value)
  }
  const pressKey = (event: KeyboardEvent): void => {
    if (event.key === 'Escape' && open) {
      event.preventDefault()
      // Only an open list claims Escape; while it is closed, the key goes on to whatever encloses
      // the control.
      event.stopPropagation()
      close()
    } else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault()
      setOpen(true)
    }
  }

  return (
    <div ref={setAnchor} className={classes(styles['combobox'], styles[variant], triggerIcon && styles['square'])}>
      <label id={labelId} htmlFor={triggerId} className={hideLabel ? styles['hidden'] : styles['label']}>{label}</label>
      <button
        ref={setTrigger}
        id={triggerId}
        type="button"
        // While the list is open its search field is the combobox.
        role={open ? undefined : 'combobox'}
        aria-labelledby={open ? `${labelId} ${triggerId}` : labelId}
        aria-haspopup="listbox"
        aria-expanded={open}
        aria-controls={open ? listId : undefined}
        disabled={disabled}
        title={variant === 'subtitle' || triggerIcon ? label : chosen?.title}
        className={styles['trigger']}
        onClick={() => (open ? close() : setOpen(true))}
        onKeyDown={pressKey}
      >
        {triggerIcon ? (
          <Icon name={triggerIcon} size={16} />
        ) : (
          <>
            {chosen?.leading}
            <span className={styles['value']} data-placeholder={!chosen && !triggerLabel ? '' : undefined}>
              {triggerLabel ?? chosen?.label ?? placeholder}
            </span>
            <Icon name="chevron" size={chevronSizes[variant]} className={styles['chevron']} />
          </>
        )}
      </button>
      {open && anchor && trigger && (
        <ComboboxCard
          {...texts}
          anchor={anchor}
          trigger={trigger}
          listId={listId}
          labelId={labelId}
          options={options}
          value={value}
          minWidth={popupMinWidth}
          onSelect={select}
          onLeave={() => setOpen(false)}
          onCancel={close}
          onTab={() => {
            // The card has to be gone and the trigger focused before the browser acts on Tab,
            // which then moves on from the trigger.
            flushSync(() => setOpen(false))
            trigger.focus()
          }}
        />
      )}
    </div>
  )
}
