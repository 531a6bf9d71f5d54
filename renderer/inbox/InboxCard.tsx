/*
 * Draws one inbox item as a list entry: a header, a body chosen by the item's kind, and a line
 * about its origin. Body hands the item to the matching card, or shows a short note when the item
 * is over and carries no outcome to tell. Cards report back through `list`, by recording a changed
 * item, forgetting it or refreshing. The outer entry keeps its height after an answer until it may
 * settle, so the cards below don't jump.
 */
import { memo, useLayoutEffect, useRef, useState } from 'react'

import { ApprovalCard } from '../approvals/ApprovalCard.tsx'
import { useRpc } from '../base/rpc.ts'
import { Origin } from '../common/Origin.tsx'
import { Card } from '../kit/Card.tsx'
import { IconTile } from '../kit/IconTile.tsx'
import { useTexts } from '../kit/texts.ts'
import { QuestionCard } from '../questions/QuestionCard.tsx'
import { PersonalTodoCard } from '../todos/PersonalTodoCard.tsx'
import { AwayCard } from './cards/AwayCard.tsx'
import { ConnectorCard } from './cards/ConnectorCard.tsx'
import { FailureCard } from './cards/FailureCard.tsx'
import { GroupPlanActionCard, GroupPlanCard } from './cards/GroupPlanCards.tsx'
import { HandoffCard } from './cards/HandoffCard.tsx'
import { MemoryCard } from './cards/MemoryCard.tsx'
import { MissedRunCard } from './cards/MissedRunCard.tsx'
import { ProviderCard } from './cards/ProviderCard.tsx'
import { RoutineProposalCard } from './cards/RoutineProposalCard.tsx'
import { TriggerErrorCard } from './cards/TriggerErrorCard.tsx'
import styles from './Inbox.module.css'
import type { InboxList, ShownItem } from './inboxList.ts'
import { inboxMarks, inboxTitle } from './itemText.ts'

/**
 * Three days, 259,200,000 ms. A question has to be older than this to get the note about its age.
 */
const OLD_MS = 3 * 86_400_000

export interface InboxCardProps extends ShownItem {
  list: Pick<InboxList, 'refresh' | 'record' | 'forget'>
  /** Nobody is about to press anything, so the card may become as small as its content. */
  settles: boolean
}

/** One of hundreds, of which as a rule one has changed. */
export const InboxCard = memo(function InboxCard({ item, isOver, list, settles }: InboxCardProps) {
  const { t } = useTexts()
  const card = useRef<HTMLLIElement>(null)
  const height = useRef(0)
  // `Date.now` is passed as the initializer and called on mount, so the age is judged by when the
  // card appeared and the note doesn't pop up while someone reads.
  const [openedAt] = useState(Date.now)
  const { icon, tone } = inboxMarks[item.kind]
  // What follows stays under the pointer when this one has been answered.
  useLayoutEffect(() => {
    if (!card.current) return
    if (!isOver) height.current = card.current.offsetHeight
    card.current.style.minHeight = isOver && !settles ? `${height.current}px` : ''
  })
  const isTodo = item.kind === 'personal_todo'
  // An unanswered question from four days before opening is 345,600,000 ms old and gets the note.
  // A date that can't be parsed gives NaN, which compares as false, so there is no note.
  const isOld = item.kind === 'user_question' && !item.pause.answer && openedAt - Date.parse(item.message.createdAt) > OLD_MS
  // The text before the first `|` of the cursor is passed on as the item's time, so a cursor has
  // to start with the time and contain that separator.
  return (
    <li ref={card} className={styles['item']}>
      <Card className={styles['card']} data-over={isOver || undefined} data-kind={item.kind}>
        {!isTodo && (
          <header>
            <IconTile icon={icon} tone={tone} />
            <h2>{inboxTitle(item, t)}</h2>
          </header>
        )}
        <Body item={item} isOver={isOver} list={list} />
        <Origin origin={item.origin} at={item.cursor.slice(0, item.cursor.indexOf('|'))} isOwn={isTodo} note={isOld ? t('workspace.inboxOldQuestion') : undefined} />
      </Card>
    </li>
  )
})

function Body({ item, isOver, list }: Omit<InboxCardProps, 'settles'>) {
  const { t } = useTexts()
  const { peer } = useRpc()
  // Handed on as a bare function, so it has to work without `list` as its `this`.
  const { refresh } = list
  const gone = <p role="status" className={styles['quiet']}>{t('workspace.inboxGone')}</p>
  switch (item.kind) {
    case 'approval':
    case 'routine_approval':
      // Over but still pending means the item ended with no decision known here, so no buttons are
      // offered. With a decision in it, ApprovalCard is drawn and can show it.
      if (isOver && item.approval.status === 'pending') return gone
      return <ApprovalCard inbox approval={item.approval} conversationId={item.conversationId} refresh={refresh} />
    case 'user_question':
      if (isOver && !item.pause.answer) return gone
      return <QuestionCard inbox message={item.message} pause={item.pause} />
    case 'personal_todo':
      return (
        <PersonalTodoCard
          todo={item.todo}
          refresh={refresh}
          record={(todo) => list.record({ ...item, todo }, todo.status === 'done')}
          removed={() => list.forget(item.cursor)}
        />
      )
    case 'background_task':
      return isOver ? gone : <FailureCard health={item.health} />
    case 'provider':
      return isOver ? gone : <ProviderCard />
    case 'memory':
      if (isOver && item.proposal.status === 'pending') return gone
      return peer && <MemoryCard item={item} peer={peer} list={list} />
    case 'computer_handoff':
      return isOver && item.notice.status === 'pending' ? gone : <HandoffCard notice={item.notice} />
    case 'routine_trigger_error':
      return isOver ? gone : <TriggerErrorCard />
    case 'routine_proposal':
      if (isOver && item.proposal.status === 'open') return gone
      return (
        <RoutineProposalCard
          proposal={item.proposal}
          settled={(proposal) => {
            list.record({ ...item, proposal })
            return refresh()
          }}
        />
      )
    case 'routine_missed':
      return (
        <MissedRunCard
          run={item.run}
          settled={(run) => {
            // Recorded before the refresh, so the card has the outcome without waiting for the
            // reload. MissedRunCard awaits the returned promise, so its action lasts until the
            // refresh is through.
            list.record({ ...item, run })
            return refresh()
          }}
        />
      )
    case 'routines_paused_away':
      return <AwayCard refresh={refresh} />
    case 'connector_auth':
      return isOver ? gone : <ConnectorCard connectorId={item.connectorId} refresh={refresh} />
    case 'group_plan':
      // `started` and `modify` are the two outcomes still drawn after the item is over; with other
      // statuses the note takes the plan's place.
      return isOver && item.card.status !== 'started' && item.card.status !== 'modify' ? gone : <GroupPlanCard item={item} />
    case 'group_plan_action':
      return <GroupPlanActionCard message={item.message} isOver={isOver} />
  }
}
