import { useState } from 'react'

import type { ListedPersonalTodo } from '#contract/todos/methods.ts'
import { PersonalTodoStickers } from '#contract/todos/todo.ts'

import { useWorkspace } from '../base/workspace.ts'
import { useOpenOrigin } from '../common/useOpenOrigin.ts'
import { Button, IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { ContextMenu, MenuItem } from '../kit/menu/ContextMenu.tsx'
import { useT } from '../kit/texts.ts'
import { DeleteQuestion } from './DeleteQuestion.tsx'
import styles from './PersonalTodoNote.module.css'
import { Tick } from './Tick.tsx'
import { clockOf } from './todoDays.ts'
import { useTodoEditor } from './TodoEditing.tsx'
import { useTodoActions } from './useTodoActions.ts'

/** A todo of the selected day, as a small note in its colour. */
export function PersonalTodoNote({ todo, refresh }: { todo: ListedPersonalTodo; refresh: () => Promise<void> }) {
  const t = useT()
  const edit = useTodoEditor()
  const { title, status, color, sticker, origin } = todo
  const { busy, error, isConnected, toggle, remove } = useTodoActions(todo, { refresh })
  const source = useOpenOrigin(origin)
  const known = useWorkspace(({ bots }) => bots.find(({ id }) => id === origin?.botId)?.name)
  const name = origin?.botId ? (origin.botName ?? known) : undefined
  const [asks, setAsks] = useState(false)
  // The button that opened the menu. It serves as the open flag, as the opener and as the place
  // from which the position is measured.
  const [menu, setMenu] = useState<HTMLElement>()
  const closeMenu = (): void => setMenu(undefined)
  // Closes the menu first, so that it doesn't stay open beside the editor or the question.
  const choose = (act: () => void): void => {
    closeMenu()
    act()
  }
  const isIdle = isConnected && !busy
  const failure = error ?? source.error
  return (
    <section aria-label={title} className={styles['note']} style={{ background: `var(--todo-${color ?? 'apricot'})` }}>
      <Tick todo={todo} busy={busy} disabled={!isConnected} toggle={toggle} />
      <div className={styles['text']}>
        <h3 data-done={status === 'done' || undefined}>
          {title}
          {sticker && <span role="img" aria-label={t(`personalTodos.sticker.${sticker}`)}>{PersonalTodoStickers[sticker]}</span>}
        </h3>
        <p>{[clockOf(todo) || t('personalTodos.allDay'), name && t('personalTodos.from', { name })].filter(Boolean).join(' · ')}</p>
      </div>
      <IconButton variant="ghost" label={t('personalTodos.actions')} aria-haspopup="menu" disabled={!isIdle} onClick={({ currentTarget }) => setMenu(currentTarget)}>
        <Icon name="more" size={16} />
      </IconButton>
      {menu && (
        <ContextMenu label={t('personalTodos.actions')} opener={menu} x={menu.getBoundingClientRect().left} y={menu.getBoundingClientRect().bottom} close={closeMenu}>
          <MenuItem icon="edit" onClick={() => choose(() => edit({ todo, saved: refresh }))}>{t('personalTodos.edit')}</MenuItem>
          <MenuItem icon="trash" danger onClick={() => choose(() => setAsks(true))}>{t('personalTodos.delete')}</MenuItem>
        </ContextMenu>
      )}
      {origin?.conversationId && <Button variant="ghost" loading={source.busy} onClick={source.open}>{t('workspace.inboxOpenChat')}</Button>}
      {failure && <p role="alert" className={styles['error']}>{t(failure)}</p>}
      {asks && <DeleteQuestion busy={busy} cancel={() => setAsks(false)} remove={remove} />}
    </section>
  )
}
