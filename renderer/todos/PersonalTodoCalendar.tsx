import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef } from 'react'

import type { ListedPersonalTodo } from '#contract/todos/methods.ts'
import type { TodoStatus } from '#contract/todos/todo.ts'

import type { BrainPeer } from '../base/rpc.ts'
import { useStore } from '../base/stores/store.ts'
import { useToday } from '../common/useToday.ts'
import { Button, IconButton } from '../kit/Button.tsx'
import { calendarKeys } from '../kit/dates/calendarKeys.ts'
import { addDays, dayKey, makeDay, parseDay, today as thisDay } from '../kit/dates/day.ts'
import { Icon } from '../kit/Icon.tsx'
import { useTexts } from '../kit/texts.ts'
import { DayCell } from './DayCell.tsx'
import { dueText, fullDay, monthName, weekdayName } from './dueText.ts'
import styles from './PersonalTodoCalendar.module.css'
import { PersonalTodoNote } from './PersonalTodoNote.tsx'
import { firstDay, lastDay, overdue, todoOnDay, weekLanes } from './todoDays.ts'
import { TodoDays } from './todoDaysStore.ts'
import { useTodoEditor } from './TodoEditing.tsx'

const WEEK = 7

export interface PersonalTodoCalendarProps {
  peer: BrainPeer
  statuses: readonly TodoStatus[]
  /** A day key; its month is shown. */
  selected: string
  select: (day: string) => void
  /** After a todo was added here. */
  created: () => Promise<void>
}

/** A month of todos, and beside it the selected day. */
export function PersonalTodoCalendar({ peer, statuses, selected, select, created }: PersonalTodoCalendarProps) {
  const { t, language } = useTexts()
  const edit = useTodoEditor()
  useToday()
  const today = dayKey(thisDay())
  const { day, days, monthStart, monthEnd, upcomingEnd } = monthOf(selected)
  // Day keys sort as text in date order, so the last of the two is the later one. For 31 March
  // 2026 the grid ends on 4 April but the coming week on 7 April, so loading runs to 7 April.
  const [from = '', to = ''] = [days[0], [days.at(-1) ?? '', upcomingEnd].sort().at(-1)]

  // A store belongs to one peer; a new peer gets a new store, which is then started and shown the
  // range by the two effects in that order.
  const store = useMemo(() => new TodoDays(peer), [peer])
  useEffect(() => store.start(), [store])
  // The range is compared by its two strings, so picking another day mostly asks for nothing new.
  // In March 2026 it stays 1 March to 4 April until the 29th is picked, whose coming week reaches
  // 5 April.
  useEffect(() => store.show({ from, to }), [store, from, to])
  const { rows, undated, range, failed } = useStore(store, (state) => state)
  // After a change of month the rows may still be those of the former range; the figures in the
  // header wait until both ends match.
  const isWhole = range?.from === from && range.to === to

  const visible = rows.filter(({ status }) => statuses.includes(status))
  const ordered = [...visible.filter(({ endAt }) => endAt), ...visible.filter(({ endAt }) => !endAt)]
  const weeks = Array.from({ length: days.length / WEEK }, (_, week) => days.slice(week * WEEK, (week + 1) * WEEK))
  const ofMonth = rows.filter((todo) => todo.dueAt && firstDay(todo) <= monthEnd && lastDay(todo) >= monthStart)
  const open = ofMonth.filter(({ status }) => status === 'open')
  const ofDay = visible.filter((todo) => todoOnDay(todo, selected))
  const upcoming = rows
    .filter((todo) => todo.status === 'open' && firstDay(todo) > selected && firstDay(todo) <= upcomingEnd)
    .sort((one, other) => ((one.dueAt ?? '') < (other.dueAt ?? '') ? -1 : 1))
  const saved = async (): Promise<void> => {
    await Promise.all([store.refresh(), created()])
  }
  const grid = useRef<HTMLDivElement>(null)
  /** The focus goes with the selection, also into another month. */
  const follows = useRef(false)
  // Runs once the new month is in the page, so the pressed cell can be found there. Clearing the
  // flag keeps a later click or button from pulling the focus into the grid.
  useLayoutEffect(() => {
    if (follows.current) grid.current?.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus({ preventScroll: true })
    follows.current = false
  }, [selected])
  // Sits on the grid and hears the keys of its cells. Keys without a step keep their usual effect,
  // since the default is prevented only after the lookup.
  const pressKey = (event: KeyboardEvent): void => {
    const step = calendarKeys[event.key]
    if (!step) return
    event.preventDefault()
    const next = dayKey(step(day, 0, event.shiftKey))
    // If the step ends on the same day, the effect above won't run, and a flag set here would
    // linger until some unrelated selection.
    follows.current = next !== selected
    select(next)
  }
  // Goes to the first of the month: keeping the 31st would spill over into the month after a
  // shorter one.
  const turn = (months: number): void => select(dayKey(makeDay(day.getFullYear(), day.getMonth() + months, 1)))
  return (
    <div className={styles['calendar']}>
      <section aria-label={monthName(day, language)} className={styles['month']}>
        <header>
          <h2>{monthName(day, language)}</h2>
          <IconButton variant="ghost" label={t('personalTodos.previous')} onClick={() => turn(-1)}>‹</IconButton>
          <IconButton variant="ghost" label={t('personalTodos.next')} onClick={() => turn(1)}>›</IconButton>
          <Button variant="ghost" onClick={() => select(today)}>{t('personalTodos.today')}</Button>
          {isWhole && (
            <p>
              {t('personalTodos.monthStats', { open: open.length, late: open.filter((todo) => overdue(todo)).length })}
              {statuses.includes('done') && ` · ${t('personalTodos.monthDone', { count: ofMonth.length - open.length })}`}
            </p>
          )}
        </header>
        {failed && (
          <p role="alert" className={styles['failed']}>
            {t('workspace.failed')}
            <Button variant="secondary" onClick={() => void store.refresh()}>{t('common.retry')}</Button>
          </p>
        )}
        {!range && !failed && <p role="status" className={styles['quiet']}>{t('common.loading')}</p>}
        <div ref={grid} className={styles['grid']} onKeyDown={pressKey}>
          {weeks[0]?.map((each) => <span key={each} aria-hidden className={styles['weekday']}>{weekdayName(dateOf(each), language)}</span>)}
          {weeks.flatMap((week) =>
            weekLanes<ListedPersonalTodo>(week, ordered).map((placed, index) => {
              // `weekLanes` returns one entry per day in the same order, so the index serves both
              // arrays and is also the weekday, with 0 for Sunday.
              const each = week[index] ?? ''
              return (
                <DayCell
                  key={each}
                  day={each}
                  weekday={index}
                  placed={placed}
                  isOutside={!each.startsWith(selected.slice(0, 7))}
                  isSelected={each === selected}
                  isToday={each === today}
                  select={select}
                />
              )
            }),
          )}
        </div>
      </section>
      <aside aria-label={fullDay(day, language)} className={styles['day']}>
        <h2>{fullDay(day, language)}</h2>
        {range && ofDay.length === 0 && <p className={styles['quiet']}>{t('personalTodos.emptyDay')}</p>}
        {ofDay.map((todo) => <PersonalTodoNote key={todo.id} todo={todo} refresh={store.refresh} />)}
        <Button variant="secondary" onClick={() => edit({ initialDate: selected, saved })}>
          <Icon name="plus" size={16} />
          {t('personalTodos.newDay')}
        </Button>
        {upcoming.length > 0 && (
          <>
            <h3>{t('personalTodos.upcoming')}</h3>
            <ul>
              {upcoming.map((todo) => (
                <li key={todo.id}>
                  <i style={{ background: `var(--todo-${todo.color ?? 'apricot'})` }} />
                  <span>{todo.title}</span>
                  <time dateTime={firstDay(todo)}>{dueText(firstDay(todo), language)}</time>
                </li>
              ))}
            </ul>
          </>
        )}
        {range && undated > 0 && <p className={styles['quiet']}>{t('personalTodos.undated', { count: undated })}</p>}
      </aside>
    </div>
  )
}

/**
 * A key that can't be parsed falls back to today, so there is a month to draw.
 */
const dateOf = (key: string): Date => parseDay(key) ?? thisDay()

/** The whole weeks, from Sunday on, that hold the month of a day. */
export function monthOf(selected: string) {
  const day = dateOf(selected)
  const first = makeDay(day.getFullYear(), day.getMonth(), 1)
  // Day 0 of the next month stands for the last day of this one.
  const last = makeDay(day.getFullYear(), day.getMonth() + 1, 0)
  // April 2026 begins on a Wednesday: 3 days before it and 30 of its own make 33, rounded up to
  // 35. The grid then runs from 29 March to 2 May, and its length always divides by seven.
  const count = WEEK * Math.ceil((first.getDay() + last.getDate()) / WEEK)
  const days = Array.from({ length: count }, (_, index) => dayKey(addDays(first, index - first.getDay())))
  return { day, days, monthStart: dayKey(first), monthEnd: dayKey(last), upcomingEnd: dayKey(addDays(day, WEEK)) }
}
