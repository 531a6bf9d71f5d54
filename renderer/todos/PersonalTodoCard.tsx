import { useState } from 'react'

import { type PersonalTodo, PersonalTodoStickers } from '#contract/todos/todo.ts'

import { IconButton } from '../kit/Button.tsx'
import { Chip } from '../kit/Chip.tsx'
import { Icon } from '../kit/Icon.tsx'
import { useTexts } from '../kit/texts.ts'
import { DeleteQuestion } from './DeleteQuestion.tsx'
import { spanText } from './dueText.ts'
import styles from './PersonalTodoCard.module.css'
import { Tick } from './Tick.tsx'
import { overdue } from './todoDays.ts'
import { useTodoEditor } from './TodoEditing.tsx'
import { type TodoKeeper, useTodoActions } from './useTodoActions.ts'

/** One todo, to be ticked, changed or thrown away. */
export function PersonalTodoCard({ todo, ...keeper }: TodoKeeper & { todo: PersonalTodo }) {
  const { t, language } = useTexts()
  const edit = useTodoEditor()
  const [asks, setAsks] = useState(false)
  const { busy, error, isConnected, toggle, remove } = useTodoActions(todo, keeper)
  // Edit and delete wait for a running action; the tick is disabled only by a lost connection and
  // is told of `busy` separately.
  const isIdle = isConnected && !busy
  const saved = async (changed: PersonalTodo): Promise<void> => {
    keeper.record?.(changed)
    await keeper.refresh()
  }
  // `data-done` falls back to undefined because React would write a false value out as text, and
  // the attribute would still be present.
  return (
    <section aria-label={todo.title} className={styles['todo']}>
      <Tick todo={todo} busy={busy} disabled={!isConnected} toggle={toggle} />
      <div className={styles['text']}>
        <h3 data-done={todo.status === 'done' || undefined}>
          {todo.title}
          {todo.sticker && <span role="img" aria-label={t(`personalTodos.sticker.${todo.sticker}`)}>{PersonalTodoStickers[todo.sticker]}</span>}
        </h3>
        {todo.dueAt && <Chip tone={overdue(todo) ? 'danger' : 'amber'}>{t('personalTodos.due', { date: spanText(todo, language) })}</Chip>}
        {todo.status === 'done' && <Chip tone="ok">{t('personalTodos.done')}</Chip>}
      </div>
      <IconButton variant="ghost" label={t('personalTodos.edit')} disabled={!isIdle} onClick={() => edit({ todo, saved })}><Icon name="edit" size={16} /></IconButton>
      <IconButton variant="ghost" label={t('personalTodos.delete')} disabled={!isIdle} onClick={() => setAsks(true)}><Icon name="trash" size={16} /></IconButton>
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
      {asks && <DeleteQuestion busy={busy} cancel={() => setAsks(false)} remove={remove} />}
    </section>
  )
}
