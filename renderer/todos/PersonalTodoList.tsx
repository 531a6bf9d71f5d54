import { Fragment, useEffect, useMemo, useState } from 'react'

import type { ListedPersonalTodo } from '#contract/todos/methods.ts'
import { TodoStatusSchema, type TodoStatus } from '#contract/todos/todo.ts'

import type { BrainPeer } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { useStore } from '../base/stores/store.ts'
import { Origin } from '../common/Origin.tsx'
import { useAction } from '../common/useAction.ts'
import { useHeld } from '../common/useHeld.ts'
import { Button } from '../kit/Button.tsx'
import { Card } from '../kit/Card.tsx'
import { dayKey, today } from '../kit/dates/day.ts'
import { Icon } from '../kit/Icon.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { useT } from '../kit/texts.ts'
import { PersonalTodoCalendar } from './PersonalTodoCalendar.tsx'
import { PersonalTodoCard } from './PersonalTodoCard.tsx'
import styles from './PersonalTodoList.module.css'
import { useTodoEditor } from './TodoEditing.tsx'
import { TodoList } from './todoList.ts'

/**
 * The order of the schema is also the order of the buttons and of the statuses handed to the list.
 */
export const STATUS_ORDER: readonly TodoStatus[] = TodoStatusSchema.options

/** What the person wants to remember, as a list or by its days. */
export function PersonalTodoList({ peer }: { peer: BrainPeer }) {
  const t = useT()
  const { settings, update } = useSettings()
  const edit = useTodoEditor()
  const choice = useAction()
  const [selected, select] = useState(() => dayKey(today()))
  const view = settings?.personalTodoView ?? 'list'
  const chosen = (settings?.personalTodoStatuses ?? STATUS_ORDER).join()
  // `includes` searches the joined text here, so no status name may be part of another one.
  // Filtering also brings the statuses into a fixed order, whichever was pressed first.
  const statuses = useMemo(() => STATUS_ORDER.filter((status) => chosen.includes(status)), [chosen])
  const list = useMemo(() => new TodoList(peer, statuses), [peer, statuses])
  useEffect(() => list.start(), [list])
  const counts = useStore(list, (state) => state.counts)
  // Until the settings are there, a press would start from defaults instead of the person's own
  // choice.
  const isLocked = !settings || choice.busy

  const press = (status: TodoStatus): void => {
    const next = statuses.includes(status) ? statuses.filter((each) => each !== status) : [...statuses, status]
    // At least one status stays shown. Taking away the last one gives `open`: if only `done` was
    // shown, pressing it switches to `open`, and pressing a lone `open` changes nothing.
    void choice.run(() => update({ personalTodoStatuses: next.length > 0 ? next : ['open'] }))
  }
  const created = async (): Promise<void> => {
    // What was just written is to be seen.
    if (!statuses.includes('open')) await choice.run(() => update({ personalTodoStatuses: [...statuses, 'open'] }))
    await list.refresh()
  }
  return (
    <section aria-label={t('personalTodos.tab')} className={styles['todos']} data-view={view}>
      <div className={styles['bar']}>
        <div role="group" aria-label={t('personalTodos.show')} className={styles['chips']}>
          {STATUS_ORDER.map((status) => {
            const isShown = statuses.includes(status)
            return (
              <Button key={status} variant="pill" aria-pressed={isShown} disabled={isLocked} onClick={() => press(status)}>
                {isShown && <Icon name="check" size={14} />}
                {t(`personalTodos.${status}`)}{counts && ` ${counts[status]}`}
              </Button>
            )
          })}
        </div>
        <SegmentedControl
          label={t('personalTodos.tab')}
          disabled={isLocked}
          options={[{ value: 'list', label: t('personalTodos.list') }, { value: 'calendar', label: t('personalTodos.calendar') }]}
          value={view}
          onValueChange={(personalTodoView) => void choice.run(() => update({ personalTodoView }))}
        />
        <Button onClick={() => edit({ initialDate: view === 'calendar' ? selected : undefined, saved: created })}>
          <Icon name="plus" size={16} />
          {t('personalTodos.new')}
        </Button>
      </div>
      {choice.error && <p role="alert" className={styles['failed']}>{t(choice.error)}</p>}
      {view === 'calendar' ? <PersonalTodoCalendar peer={peer} statuses={statuses} selected={selected} select={select} created={created} /> : <Rows list={list} />}
    </section>
  )
}

/**
 * Subscribes to the whole state of the list, unlike the bar, which reads only the counts.
 */
function Rows({ list }: { list: TodoList }) {
  const t = useT()
  const { rows, firstDone, counts, next, loading, failed } = useStore(list, (state) => state)
  const { isHeld, holder } = useHeld<HTMLUListElement>()
  // Tells the list whether its rows are being held, again for each new list.
  useEffect(() => list.hold(isHeld), [list, isHeld])
  return (
    <>
      {loading && rows.length === 0 && <p role="status" className={styles['quiet']}>{t('common.loading')}</p>}
      {failed && (
        <p role="alert" className={styles['failed']}>
          {t('workspace.failed')}
          <Button variant="secondary" onClick={() => void list.refresh()}>{t('common.retry')}</Button>
        </p>
      )}
      {!loading && !failed && rows.length === 0 && (
        <div className={styles['empty']}>
          <Icon name="check" size={32} />
          <strong>{t('personalTodos.empty')}</strong>
          <p>{t('personalTodos.emptyNote')}</p>
        </div>
      )}
      <ul {...holder} className={styles['rows']}>
        {rows.map((todo) => (
          <Fragment key={todo.id}>
            {todo.id === firstDone && (
              <li className={styles['section']}>{counts ? t('personalTodos.doneSection', { count: counts.done }) : t('personalTodos.done')}</li>
            )}
            <Row todo={todo} list={list} />
          </Fragment>
        ))}
      </ul>
      {next && <Button variant="secondary" loading={loading} className={styles['more']} onClick={() => void list.loadMore()}>{t('workspace.more')}</Button>}
    </>
  )
}

const Row = ({ todo, list }: { todo: ListedPersonalTodo; list: TodoList }) => (
  <li>
    <Card className={styles['card']}>
      <PersonalTodoCard todo={todo} record={list.record} removed={() => list.remove(todo.id)} refresh={list.refresh} />
      {todo.origin?.botId && <Origin origin={todo.origin} at={todo.createdAt} />}
    </Card>
  </li>
)
