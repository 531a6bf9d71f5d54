/*
 * Draws options as a listbox in the order given, with neighbours of one group under a shared
 * title. It keeps no state: pointer moves and clicks are reported, and the caller says which
 * option is active and which is chosen.
 */
import { StillAvatars } from '../blinking.ts'
import { classes } from '../classes.ts'
import { Icon } from '../Icon.tsx'
import styles from './ComboboxList.module.css'
import type { ComboboxOption } from './options.ts'

export interface ComboboxListProps {
  id: string
  labelId: string
  options: readonly ComboboxOption[]
  value: string
  /** Of the option under the keyboard or the pointer. */
  active: string | undefined
  /**
   * Not called for a disabled option, so the one active before stays active.
   */
  onActiveChange: (value: string) => void
  /**
   * Called for disabled options too; the receiver has to turn them away.
   */
  onSelect: (option: ComboboxOption) => void
}

/**
 * Encoded because ARIA attributes separate ids by spaces: value `a b` in list `x` gives `x-a%20b`.
 * The search field and the scrolling find an option by the same function, so both sides must keep
 * using it.
 */
export const optionId = (listId: string, value: string): string => `${listId}-${encodeURIComponent(value)}`

export function ComboboxList({ id, labelId, options, value, active, onActiveChange, onSelect }: ComboboxListProps) {
  const row = (option: ComboboxOption) => (
    <button
      key={option.value}
      type="button"
      role="option"
      id={optionId(id, option.value)}
      tabIndex={-1}
      aria-selected={option.value === value}
      aria-disabled={option.disabled || undefined}
      data-active={option.value === active ? '' : undefined}
      title={option.title ?? [option.label, option.secondary].filter(Boolean).join(' · ')}
      className={styles['option']}
      onPointerMove={() => !option.disabled && onActiveChange(option.value)}
      // The search field keeps the focus.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => onSelect(option)}
    >
      {option.leading}
      <span className={styles['text']}>
        <span className={classes(styles['label'], option.muted && styles['muted'])}>{option.label}</span>
        {option.secondary && <span className={styles['secondary']}>{option.secondary}</span>}
      </span>
      {option.value === value && <Icon name="check" size={16} strokeWidth={2} />}
    </button>
  )
  return (
    <StillAvatars value>
      <div id={id} role="listbox" aria-labelledby={labelId} className={styles['list']}>
        {runs(options).map(({ title, members }) =>
          title ? (
            <fieldset key={members[0]?.value} className={styles['section']}>
              <legend className={styles['title']}>{title}</legend>
              {members.map(row)}
            </fieldset>
          ) : (
            members.map(row)
          ),
        )}
      </div>
    </StillAvatars>
  )
}

interface Run {
  title: string | undefined
  /**
   * Holds an option from the start. The first one's value is the key of a titled section, since
   * titles can repeat.
   */
  members: ComboboxOption[]
}

/** A search can split a section in two; each part keeps the title. */
function runs(options: readonly ComboboxOption[]): Run[] {
  const found: Run[] = []
  for (const option of options) {
    const last = found.at(-1)
    // Looks only at the last run, which keeps the order: groups A, B, A give three runs. Options
    // without a group form runs with no title.
    if (last && last.title === option.group) last.members.push(option)
    else found.push({ title: option.group, members: [option] })
  }
  return found
}
