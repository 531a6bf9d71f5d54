import { useEffect, useMemo, useState } from 'react'

import { type BrainPeer, useRpc } from '../base/rpc.ts'
import { useStore } from '../base/stores/store.ts'
import { useHeld } from '../common/useHeld.ts'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { Tabs } from '../kit/Tabs.tsx'
import { useT } from '../kit/texts.ts'
import { PersonalTodoList } from '../todos/PersonalTodoList.tsx'
import { TodoEditing } from '../todos/TodoEditing.tsx'
import { inboxCount, type InboxFilter, inboxFilters } from './filters.ts'
import styles from './Inbox.module.css'
import { InboxCard } from './InboxCard.tsx'
import { InboxList } from './inboxList.ts'

const labels = { all: 'workspace.inboxAll', confirmation: 'workspace.inboxConfirmation', action: 'workspace.inboxActionRequired', routines: 'workspace.inboxRoutines' } as const

/** Everything that waits for the person, to be answered where it stands, and what they want to remember themselves. */
export function Inbox() {
  const { peer } = useRpc()
  return <TodoEditing>{peer && <Views peer={peer} />}</TodoEditing>
}

function Views({ peer }: { peer: BrainPeer }) {
  const t = useT()
  // Made here and not in Pending, so the list survives a switch between the tabs. Another peer
  // gets a list of its own.
  const list = useMemo(() => new InboxList(peer), [peer])
  // What `start` returns is React's cleanup for this effect: it runs on unmount, and for the old
  // list before a new one starts.
  useEffect(() => list.start(), [list])
  const counts = useStore(list, (state) => state.counts)
  const [view, setView] = useState<'pending' | 'personal_todo'>('pending')
  const [filter, setFilter] = useState<InboxFilter>()
  // Both have to change together: the state drives the selected segment and the empty text, the
  // list has to know which kind to hold. `undefined` stands for all kinds.
  const choose = (next: InboxFilter | undefined): void => {
    setFilter(next)
    list.choose(next)
  }
  // Having no items is not enough. A filter can leave the list empty while other kinds still
  // count, and hiding the control then would leave no way back to them.
  const isEmpty = useStore(list, ({ items }) => items.length === 0) && inboxCount(counts) === 0
  // All of them all the time: none moves when the first thing of another kind arrives.
  const options = [undefined, ...inboxFilters].map((each) => {
    const count = inboxCount(counts, each)
    // A kind with a count of 0 can't be picked, unless it is the current one. With `routines`
    // chosen and its last item answered, that segment stays enabled while another kind at 0 is
    // disabled; `all` stays enabled even at 0.
    return { value: each ?? ('all' as const), label: `${t(labels[each ?? 'all'])} ${count}`, disabled: each !== undefined && each !== filter && count === 0 }
  })
  return (
    <main className={styles['screen']}>
      <header className={styles['header']}>
        <h1>{t('workspace.inbox')}</h1>
        <Tabs
          label={t('workspace.inboxView')}
          tabs={[
            { value: 'pending', label: t('workspace.inboxPending') },
            { value: 'personal_todo', label: t('personalTodos.tab'), count: counts.personal_todo ?? 0 },
          ]}
          value={view}
          onValueChange={setView}
        />
        {view === 'pending' && !isEmpty && (
          <div className={styles['filters']}>
            <SegmentedControl
              label={t('workspace.inboxKinds')}
              options={options}
              value={filter ?? 'all'}
              onValueChange={(value) => choose(value === 'all' ? undefined : value)}
            />
          </div>
        )}
      </header>
      <div className={styles['scroller']}>
        {view === 'pending' ? <Pending list={list} filter={filter} /> : <PersonalTodoList peer={peer} />}
      </div>
    </main>
  )
}

function Pending({ list, filter }: { list: InboxList; filter: InboxFilter | undefined }) {
  const t = useT()
  const { items, news, loading, error, more } = useStore(list, (state) => state)
  const { isHeld, holder } = useHeld<HTMLUListElement>()
  // Showing news moves the cards, so it waits until nobody holds the list. `isHeld` is a
  // dependency, so letting go runs this again and brings in what arrived meanwhile, without a
  // click.
  useEffect(() => {
    if (news.length > 0 && !isHeld) list.showNews()
  }, [list, news, isHeld])
  return (
    <>
      {isHeld && news.length > 0 && (
        <div className={styles['news']}><Button onClick={list.showNews}>{t('workspace.inboxNews', { count: news.length })}</Button></div>
      )}
      {loading && items.length === 0 && <p role="status" className={styles['quiet']}>{t('common.loading')}</p>}
      {error && (
        <p role="alert" className={styles['failed']}>
          {t('workspace.unavailable')}
          <Button variant="secondary" onClick={() => void list.refresh()}>{t('common.retry')}</Button>
        </p>
      )}
      {items.length === 0 && !loading && !error && (
        <div className={styles['empty']}>
          <Icon name="check" size={32} />
          <strong>{t(filter ? 'workspace.inboxDone' : 'workspace.inboxEmpty')}</strong>
          <p>{t('workspace.inboxEmptyNote')}</p>
        </div>
      )}
      <ul {...holder} className={styles['cards']}>
        {items.map((shown) => <InboxCard key={shown.item.cursor} {...shown} list={list} settles={!isHeld || !shown.isOver} />)}
      </ul>
      {more && <Button variant="secondary" loading={loading} className={styles['more']} onClick={() => void list.loadMore()}>{t('workspace.more')}</Button>}
    </>
  )
}
