/*
 * Draws the checkbox shared by the card and the note; it keeps no state, and `toggle` does the
 * change.
 */
import type { PersonalTodo } from '#contract/todos/todo.ts'

import { Icon } from '../kit/Icon.tsx'
import { useT } from '../kit/texts.ts'
import styles from './Tick.module.css'

export interface TickProps {
  todo: PersonalTodo
  /**
   * Only announced to assistive technology; the button can still be pressed.
   */
  busy: boolean
  disabled: boolean
  toggle: () => void
}

/** The round box in the todo's colour; a press completes it, and the next one opens it again. */
export function Tick({ todo: { status, color }, busy, disabled, toggle }: TickProps) {
  const t = useT()
  const isDone = status === 'done'
  // Names what a press will do, while `aria-checked` tells the present state.
  const label = t(isDone ? 'personalTodos.reopen' : 'personalTodos.complete')
  return (
    <button
      type="button"
      role="checkbox"
      aria-checked={isDone}
      aria-label={label}
      title={label}
      aria-busy={busy || undefined}
      disabled={disabled}
      className={styles['tick']}
      style={{ background: `var(--todo-${color ?? 'apricot'})` }}
      onClick={toggle}
    >
      <Icon name="check" size={14} strokeWidth={2.4} />
    </button>
  )
}
