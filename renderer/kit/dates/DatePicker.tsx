/*
 * A form control made of a trigger button and, while open, a DateCard anchored to the wrapper
 * around it. The value belongs to the caller; only the open and invalid states live here. Choices
 * come back through change, which also clears the invalid mark, and closing goes through close
 * when the focus should return to the trigger. A hidden input takes part in the form's own
 * validation when a value is required.
 */
import { type FormEvent, useId, useState } from 'react'

import { classes } from '../classes.ts'
import { CloseButton } from '../CloseButton.tsx'
import { Icon } from '../Icon.tsx'
import { accentTone } from '../pageTone.ts'
import type { AvatarColor } from '../tones.ts'
import { DateCard, type DateCardProps } from './DateCard.tsx'
import styles from './DatePicker.module.css'
import { type DateMode, parseValue, today } from './day.ts'
import { valueText } from './dayTexts.ts'

export interface DatePickerProps extends Pick<DateCardProps, 'label' | 'locale' | 'min' | 'max'> {
  mode?: DateMode
  /** Of the form 2026-03-09, 09:30 or 2026-03-09T09:30, by mode; empty for none. */
  value: string
  onValueChange: (value: string) => void
  labels: DateCardProps['labels'] & { placeholder: string }
  weekStartsOn?: number
  required?: boolean
  /**
   * Follows required unless given: a required field offers no clearing by default.
   */
  clearable?: boolean
  disabled?: boolean
  tone?: AvatarColor
  appearance?: 'field' | 'tinted'
  id?: string
}

export function DatePicker({
  mode = 'date',
  label,
  value,
  onValueChange,
  labels,
  locale,
  weekStartsOn = 1,
  min,
  max,
  required = false,
  clearable = !required,
  disabled = false,
  tone,
  appearance = 'field',
  id,
}: DatePickerProps) {
  const ownId = useId()
  const triggerId = id ?? ownId
  const cardId = `${triggerId}-card`
  // Held in state rather than a ref, because the card is rendered only once the element is known
  // and positions itself by it.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [trigger, setTrigger] = useState<HTMLElement | null>(null)
  const [wantsOpen, setOpen] = useState(false)
  const [invalid, setInvalid] = useState(false)
  // Forgets the wish to open as soon as the picker is disabled. Otherwise the card would spring
  // open again when it is enabled later.
  if (wantsOpen && disabled) setOpen(false)
  const open = wantsOpen && !disabled
  const text = valueText(mode, parseValue(mode, value), locale, today())
  const accents = tone && accentTone(tone)

  const change = (next: string): void => {
    setInvalid(false)
    onValueChange(next)
  }
  // Used when the person is done. Leaving the card calls setOpen alone, so the focus is not pulled
  // back from where it went.
  const close = (): void => {
    setOpen(false)
    trigger?.focus({ preventScroll: true })
  }
  // Runs when the form's check finds the hidden input empty. Preventing the default suppresses the
  // browser's own message, and the visible trigger gets the mark and the focus in the input's
  // place.
  const refuse = (event: FormEvent<HTMLInputElement>): void => {
    event.preventDefault()
    setInvalid(true)
    trigger?.focus()
  }

  return (
    <div ref={setAnchor} data-appearance={appearance} style={accents} className={styles['picker']}>
      <span id={`${triggerId}-label`} className={styles['hidden']}>{label}</span>
      <button
        ref={setTrigger}
        id={triggerId}
        type="button"
        aria-labelledby={`${triggerId}-label ${triggerId}-value`}
        aria-haspopup="dialog"
        aria-expanded={open}
        aria-controls={open ? cardId : undefined}
        aria-invalid={invalid || undefined}
        disabled={disabled}
        className={styles['trigger']}
        onClick={() => (open ? close() : setOpen(true))}
        onKeyDown={(event) => {
          // ArrowDown opens a closed picker, as it does with a native select. When the picker is
          // open, the key is left alone.
          if (event.key !== 'ArrowDown' || open) return
          event.preventDefault()
          setOpen(true)
        }}
      >
        <Icon name={mode === 'time' ? 'clock' : 'calendar'} size={16} />
        <span id={`${triggerId}-value`} className={classes(styles['value'], !text && styles['placeholder'])}>
          {text || labels.placeholder}
        </span>
      </button>
      {clearable && value !== '' && (
        <CloseButton
          label={labels.clear}
          disabled={disabled}
          className={styles['clear']}
          onClick={() => {
            // The clear button vanishes once the value is empty, and the focus with it, so close
            // hands the focus to the trigger.
            change('')
            close()
          }}
        />
      )}
      {required && (
        <input
          required
          tabIndex={-1}
          aria-hidden
          value={value}
          disabled={disabled}
          className={styles['check']}
          onChange={() => {}}
          onInvalid={refuse}
        />
      )}
      {open && anchor && (
        <DateCard
          id={cardId}
          mode={mode}
          label={label}
          value={value}
          labels={labels}
          locale={locale}
          weekStartsOn={weekStartsOn}
          min={min}
          max={max}
          clearable={clearable}
          anchor={anchor}
          tone={accents}
          onChange={change}
          onDone={close}
          onLeave={() => setOpen(false)}
        />
      )}
    </div>
  )
}
