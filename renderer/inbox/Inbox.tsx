import { useEffect, useMemo, useRef, useState } from 'react'

import { type BrainPeer, useRpc } from '../base/rpc.ts'
import { useStore } from '../base/stores/store.ts'
import { Button } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { SegmentedControl } from '../kit/SegmentedControl.tsx'
import { useT } from '../kit/texts.ts'
import { inboxCount, type InboxFilter, inboxFilters } from './filters.ts'
import styles from './Inbox.module.css'
import { InboxCard } from './InboxCard.tsx'
import { InboxList } from './inboxList.ts'

const labels = { all: 'workspace.inboxAll', confirmation: 'workspace.inboxConfirmation', action: 'workspace.inboxActionRequired', routines: 'workspace.inboxRoutines' } as const

/** Everything that waits for the person, to be answered where it stands. */
export function Inbox() {
  const { peer } = useRpc()
  const [filter, setFilter] = useState<InboxFilter>()
  // Another choice is another list.
  return peer && <List key={filter} peer={peer} filter={filter} choose={setFilter} />
}

function List({ peer, filter, choose }: { peer: BrainPeer; filter: InboxFilter | undefined; choose: (filter: InboxFilter | undefined) => void }) {
  const t = useT()
  const list = useMemo(() => new InboxList(peer, filter), [peer, filter])
  useEffect(() => list.start(), [list])
  const { items, news, counts, loading, error, more } = useStore(list, (state) => state)
  const cards = useRef<HTMLUListElement>(null)
  const [isUsed, setIsUsed] = useState(false)
  // While somebody points at a card or works in it, nothing is put above it.
  useEffect(() => {
    if (news.length > 0 && !isUsed) list.showNews()
  }, [list, news, isUsed])

  const filters = inboxFilters.filter((each) => each === filter || inboxCount(counts, each) > 0)
  const options = [undefined, ...filters].map((each) => ({ value: each ?? ('all' as const), label: `${t(labels[each ?? 'all'])} ${inboxCount(counts, each)}` }))
  const isEmpty = items.length === 0 && !loading && !error
  return (
    <main className={styles['screen']}>
      <header className={styles['header']}>
        <h1>{t('workspace.inbox')}</h1>
        {filters.length > 1 || filter ? (
          <SegmentedControl label={t('workspace.inboxKinds')} options={options} value={filter ?? 'all'} onValueChange={(value) => choose(value === 'all' ? undefined : value)} />
        ) : null}
      </header>
      <div className={styles['scroller']}>
        {isUsed && news.length > 0 && (
          <div className={styles['news']}><Button onClick={list.showNews}>{t('workspace.inboxNews', { count: news.length })}</Button></div>
        )}
        {loading && items.length === 0 && <p role="status" className={styles['quiet']}>{t('common.loading')}</p>}
        {error && (
          <p role="alert" className={styles['failed']}>
            {t('workspace.unavailable')}
            <Button variant="secondary" onClick={() => void list.refresh()}>{t('common.retry')}</Button>
          </p>
        )}
        {isEmpty && (
          <div className={styles['empty']}>
            <Icon name="check" size={32} />
            <strong>{t(filter ? 'workspace.inboxDone' : 'workspace.inboxEmpty')}</strong>
            <p>{t('workspace.inboxEmptyNote')}</p>
          </div>
        )}
        <ul
          ref={cards}
          className={styles['cards']}
          onPointerEnter={() => setIsUsed(true)}
          onPointerLeave={() => setIsUsed(cards.current?.contains(document.activeElement) ?? false)}
          onFocus={() => setIsUsed(true)}
          onBlur={({ currentTarget, relatedTarget }) => setIsUsed(currentTarget.contains(relatedTarget) || currentTarget.matches(':hover'))}
        >
          {items.map((shown) => <InboxCard key={shown.item.cursor} {...shown} refresh={list.refresh} settles={!isUsed} />)}
        </ul>
        {more && <Button variant="secondary" loading={loading} className={styles['more']} onClick={() => void list.loadMore()}>{t('workspace.more')}</Button>}
      </div>
    </main>
  )
}
