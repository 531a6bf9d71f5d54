/*
 * Shows the topics of one owner under headings by period, with a search, a switch between active
 * and archived, and keys to move about. `useTopicList` reads the topics for the current switch and
 * query, `withPeriods` mixes headings in, and the virtual list draws each item through `Row`,
 * which gets the shared actions from a context. Renaming and archiving go to the owner over the
 * connection, and the rows change when the list is read again. Key presses bubble up to one
 * handler, which counts in topics and so passes over the headings.
 */
import { createContext, type KeyboardEvent, useContext, useEffect, useMemo, useRef, useState } from 'react'

import type { Topic } from '#contract/topics/methods.ts'

import { useNavigation } from '../../base/navigation.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import type { TopicOwner } from '../../common/topicOwner.ts'
import { useAction } from '../../common/useAction.ts'
import { useTopicArchive } from '../../common/useTopicArchive.ts'
import { Button } from '../../kit/Button.tsx'
import { SegmentedControl } from '../../kit/SegmentedControl.tsx'
import { showRow } from '../../kit/showRow.ts'
import { useT } from '../../kit/texts.ts'
import { VirtualList } from '../../kit/VirtualList.tsx'
import { SearchField } from '../SearchField.tsx'
import { useOnceReady } from '../useOnceReady.ts'
import { periodOf, type Period } from './periods.ts'
import { TopicRow, type TopicRowActions } from './TopicRow.tsx'
import styles from './Topics.module.css'
import { useTopicList } from './useTopicList.ts'

export interface TopicsProps {
  /** The same object as long as it is the same Bot or group. */
  owner: TopicOwner
  /** The topic that is open; none while a new one begins. */
  conversationId?: string | undefined
}

/**
 * Topics have a `kind` and headings don't, which is how the two are told apart below. The period
 * serves as the heading's id, so both kinds have a row key.
 */
type Item = Topic | { id: Period }

/** The topics of a Bot or a group, the latest first, with all that can be done with them. */
export function Topics({ owner, conversationId }: TopicsProps) {
  const t = useT()
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const [archived, setArchived] = useState(false)
  const [query, setQuery] = useState('')
  const [editing, setEditing] = useState<string>()
  // Trimmed, so that a space at the end doesn't start a new search.
  const { topics, loading, error, hasMore, more, reload } = useTopicList({ owner, archived, query: query.trim() })
  const { archive, restore, ...archiving } = useTopicArchive(owner)
  const action = useAction()
  const scroller = useRef<HTMLDivElement>(null)
  // The periods are worked out when the topics change, not at each key typed or row edited.
  const items = useMemo(() => withPeriods(topics), [topics])

  // The open topic is in sight when the list opens, and the person scrolls from there.
  const isListed = topics.some(({ id }) => id === conversationId)
  // Depends on whether the open topic is listed, not on the topics themselves, so a list that is
  // read again doesn't pull the person back to it.
  useEffect(() => {
    const row = conversationId !== undefined && isListed && scroller.current?.querySelector(`[data-row="${CSS.escape(conversationId)}"]`)
    // A row that already ends within the visible part is left where it is.
    if (row && scroller.current && row.getBoundingClientRect().bottom > scroller.current.getBoundingClientRect().bottom) showRow(scroller.current, conversationId)
  }, [conversationId, isListed])

  const actions: TopicRowActions = {
    current: conversationId,
    archived,
    editing,
    busy: action.busy || archiving.busy,
    // The view changes at once, without waiting for the call. If the call fails, the person is in
    // the topic all the same, and without a connection there is just the change of view.
    open(topicId) {
      navigate(owner.view(topicId))
      if (peer) owner.open(peer, topicId).catch(() => {})
    },
    edit: setEditing,
    // The field closes only after a renaming that went through; otherwise it stays with what was
    // typed, next to the problem shown above the list.
    rename(topicId, title) {
      void action.run(() => owner.rename(requirePeer(peer), topicId, title)).then((renamed) => renamed && setEditing(undefined))
    },
    // The `archive` called inside is the one from `useTopicArchive`, not this method.
    archive(topicId) {
      // Whoever puts the open topic away goes on in a new one.
      if (topicId === conversationId) archive(topicId)
      else void action.run(() => owner.archive(requirePeer(peer), topicId))
    },
    restore,
  }

  // Enter in the search does what a click on the first row would. A changed query counts as
  // loading in the same render, so Enter pressed right after typing waits for the new matches
  // instead of opening an old one.
  const openFirst = useOnceReady(!loading, query, () => {
    const [first] = topics
    if (!first) return
    if (archived) restore(first.id)
    else actions.open(first.id)
  })
  const focusRow = (id: string | undefined): void => {
    const row = id === undefined || !scroller.current ? undefined : scroller.current.querySelector(`[data-row="${CSS.escape(id)}"]`)
    if (!row || id === undefined || !scroller.current) return
    // A row can have its place in the list without its button being drawn. It is brought into view
    // first, and the button is looked up after that.
    if (!row.querySelector('button')) showRow(scroller.current, id)
    // The first button is the one that opens the topic. While an action runs the buttons are
    // disabled, and the focus stays where it is.
    row.querySelector<HTMLElement>('button:enabled')?.focus()
  }
  const pressKey = (event: KeyboardEvent<HTMLDivElement>): void => {
    const { target: element } = event
    if (event.nativeEvent.isComposing || !(element instanceof HTMLElement)) return
    const inField = element instanceof HTMLInputElement
    // Outside the rows this gives -1, so ArrowDown from the search leads to topic 0.
    const index = topics.findIndex(({ id }) => id === element.closest<HTMLElement>('[data-row]')?.dataset['row'])
    // The title field keeps all its keys, and the search gives up just these two, so Home, End and
    // ArrowUp still work on the text.
    if (inField && (element.type !== 'search' || !['ArrowDown', 'Enter'].includes(event.key))) return
    // Of 100 topics, PageDown on 95 gives min(103, 99) = 99. ArrowUp on 0 gives -1, and a negative
    // target means the search. An empty list has -1 as its last index, so ArrowDown stays in the
    // search too.
    const targets: Partial<Record<string, number>> = {
      ArrowDown: Math.min(index + 1, topics.length - 1), ArrowUp: index - 1, Home: 0, End: topics.length - 1,
      PageDown: Math.min(index + 8, topics.length - 1), PageUp: Math.max(index - 8, 0),
    }
    // Keys that aren't listed give undefined and keep what they do in the browser.
    const target = targets[event.key]
    if (inField && event.key === 'Enter') {
      if (query.trim()) openFirst()
    } else if (target === undefined) return
    else if (target < 0) event.currentTarget.querySelector<HTMLElement>('input[type=search]')?.focus()
    else focusRow(topics[target]?.id)
    event.preventDefault()
    event.stopPropagation()
  }
  const problem = action.error ?? archiving.error ?? (error ? 'workspace.failed' : undefined)
  return (
    <div className={styles['topics']} onKeyDown={pressKey}>
      <SearchField t={t} label={t('workspace.topicSearch')} data-initial-focus value={query} onChange={setQuery} />
      <SegmentedControl
        label={t('workspace.topics')}
        options={[{ value: 'active', label: t('topic.active') }, { value: 'archived', label: t('topic.archived') }]}
        value={archived ? 'archived' : 'active'}
        onValueChange={(value) => {
          // The row being edited belongs to the list that is left.
          setEditing(undefined)
          setArchived(value === 'archived')
        }}
      />
      {problem && (
        <p role="alert" className={styles['problem']}>
          {t(problem)} {error && <Button variant="ghost" onClick={reload}>{t('common.retry')}</Button>}
        </p>
      )}
      {topics.length > 0 && (
        <ActionsContext value={actions}>
          <VirtualList
            ref={scroller}
            label={t('workspace.topics')}
            items={items}
            rowKey={({ id }) => id}
            rowText={(item) => ('kind' in item ? item.title || t('workspace.untitled') : t(`workspace.topicGroup.${item.id}`))}
            Row={Row}
            estimate={40}
            onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
              // The height below `scrollTop` includes the visible part: with 400 pixels in view,
              // reading on starts when fewer than 800 remain underneath. Scrolling calls this many
              // times, and `more` ignores what comes while a larger reading is under way.
              if (scrollHeight - scrollTop < 3 * clientHeight) more()
            }}
          />
        </ActionsContext>
      )}
      {loading && <p role="status" className={styles['note']}>{t('common.loading')}</p>}
      {!loading && !error && topics.length === 0 && <p role="status" className={styles['note']}>{t(query.trim() ? 'workspace.noMatch' : 'workspace.noTopics')}</p>}
      {hasMore && <Button variant="ghost" onClick={more}>{t('workspace.moreTopics')}</Button>}
    </div>
  )
}

/**
 * The virtual list hands its rows just the item, so the actions reach them this way. `Row` can
 * then stand outside `Topics`; made anew inside it, it would be another component at each render,
 * and a title field would lose its text.
 */
const ActionsContext = createContext<TopicRowActions | undefined>(undefined)

function Row({ item }: { item: Item }) {
  const t = useT()
  const actions = useContext(ActionsContext)
  if (!('kind' in item)) return <h3 className={styles['period']}>{t(`workspace.topicGroup.${item.id}`)}</h3>
  return actions && <TopicRow topic={item} actions={actions} />
}

/**
 * Fixed objects, so a heading is the same item each time the list is built.
 */
const headings: Readonly<Record<Period, Item>> = { today: { id: 'today' }, week: { id: 'week' }, earlier: { id: 'earlier' } }

/** The topics with a heading before each period that has any. */
function withPeriods(topics: readonly Topic[]): Item[] {
  // One moment for the whole list, so midnight can't fall between two rows.
  const now = new Date()
  let last: Period | undefined
  return topics.flatMap((topic): Item[] => {
    const period = periodOf(new Date(topic.updatedAt), now)
    // Compares with the topic before, so the topics must come sorted by time: today, today, week
    // gives two headings, while today, week, today would give "today" twice, with the same row
    // key.
    const isFirst = period !== last
    last = period
    return isFirst ? [headings[period], topic] : [topic]
  })
}
