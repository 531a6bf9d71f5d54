import { type PersonalTodo, PersonalTodoStickers } from '#contract/todos/todo.ts'

import { parseDay } from '../kit/dates/day.ts'
import hidden from '../kit/hidden.module.css'
import { useTexts } from '../kit/texts.ts'
import styles from './DayCell.module.css'
import { fullDay } from './dueText.ts'
import { firstDay, overdue, type WeekDay } from './todoDays.ts'

export interface DayCellProps {
  day: string
  /** 0 is Sunday. */
  weekday: number
  placed: WeekDay<PersonalTodo>
  isOutside: boolean
  isSelected: boolean
  isToday: boolean
  select: (day: string) => void
}

/** A day of the month with the first of its todos. */
export function DayCell({ day, weekday, placed: { lanes, count }, isOutside, isSelected, isToday, select }: DayCellProps) {
  const { t, language } = useTexts()
  const date = parseDay(day)
  const sticker = lanes.find((todo) => todo?.sticker && firstDay(todo) === day)?.sticker
  const rest = count - lanes.filter(Boolean).length
  return (
    <button
      type="button"
      // The arrow keys lead to the others.
      tabIndex={isSelected ? 0 : -1}
      aria-pressed={isSelected}
      aria-current={isToday ? 'date' : undefined}
      data-outside={isOutside || undefined}
      className={styles['day']}
      onClick={() => select(day)}
    >
      <span aria-hidden className={styles['number']}>{date?.getDate()}</span>
      {date && <span className={hidden['hidden']}>{fullDay(date, language)}</span>}
      {sticker && <span role="img" aria-label={t(`personalTodos.sticker.${sticker}`)} className={styles['sticker']}>{PersonalTodoStickers[sticker]}</span>}
      {lanes.map((todo, lane) => {
        if (!todo) return <span key={lane} className={styles['lane']} />
        const followsOn = weekday > 0 && firstDay(todo) < day
        const goesOn = weekday < 6 && !!todo.endAt && todo.endAt > day
        return (
          <span
            key={lane}
            title={todo.title}
            className={styles['lane']}
            data-left={followsOn || undefined}
            data-right={goesOn || undefined}
            data-late={overdue(todo) || undefined}
            data-done={todo.status === 'done' || undefined}
            style={{ background: `var(--todo-${todo.color ?? 'apricot'})` }}
          >
            {followsOn ? '\u00A0' : todo.title}
          </span>
        )
      })}
      {rest > 0 && <span className={styles['rest']}>+{rest}</span>}
    </button>
  )
}
