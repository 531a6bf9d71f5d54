import { useLayoutEffect, useRef, useState } from 'react'

import type { InboxItem } from '#contract/inbox/item.ts'

import { ApprovalCard } from '../approvals/ApprovalCard.tsx'
import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspace, useWorkspaceSource } from '../base/workspace.ts'
import { locateConversation } from '../common/locateConversation.ts'
import { useAction } from '../common/useAction.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { Button } from '../kit/Button.tsx'
import { Card } from '../kit/Card.tsx'
import { IconTile } from '../kit/IconTile.tsx'
import { useTexts } from '../kit/texts.ts'
import { QuestionCard } from '../questions/QuestionCard.tsx'
import styles from './Inbox.module.css'
import type { ShownItem } from './inboxList.ts'
import { inboxAge, inboxMarks, inboxTitle } from './itemText.ts'

export interface InboxCardProps extends ShownItem {
  refresh: () => Promise<void>
  /** Nobody is about to press anything, so the card may become as small as its content. */
  settles: boolean
}

export function InboxCard({ item, isOver, refresh, settles }: InboxCardProps) {
  const { t } = useTexts()
  const card = useRef<HTMLLIElement>(null)
  const height = useRef(0)
  const { icon, tone } = inboxMarks[item.kind]
  // What follows stays under the pointer when this one has been answered.
  useLayoutEffect(() => {
    if (!card.current) return
    if (!isOver) height.current = card.current.offsetHeight
    card.current.style.minHeight = isOver && !settles ? `${height.current}px` : ''
  })
  return (
    <li ref={card} className={styles['item']}>
      <Card className={styles['card']} data-over={isOver || undefined}>
        <header>
          <IconTile icon={icon} tone={tone} />
          <h2>{inboxTitle(item, t)}</h2>
        </header>
        <Body item={item} isOver={isOver} refresh={refresh} />
        <Origin item={item} />
      </Card>
    </li>
  )
}

function Body({ item, isOver, refresh }: Omit<InboxCardProps, 'settles'>) {
  const { t } = useTexts()
  const gone = <p role="status" className={styles['quiet']}>{t('workspace.inboxGone')}</p>
  switch (item.kind) {
    case 'approval':
    case 'routine_approval':
      if (isOver && item.approval.status === 'pending') return gone
      return <ApprovalCard inbox approval={item.approval} conversationId={item.conversationId} refresh={refresh} />
    case 'user_question':
      if (isOver && !item.pause.answer) return gone
      return <QuestionCard inbox message={item.message} pause={item.pause} />
    case 'group_plan':
    case 'group_plan_action':
      return isOver ? gone : null
  }
}

/** Where it comes from, and the way there. */
function Origin({ item: { origin, cursor } }: { item: InboxItem }) {
  const { language, t } = useTexts()
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const workspace = useWorkspaceSource()
  const bot = useWorkspace(({ bots }) => bots.find(({ id }) => id === origin?.botId))
  const { busy, error, run } = useAction()
  const [now] = useState(Date.now)
  const at = cursor.slice(0, cursor.indexOf('|'))
  const who = [origin?.groupName, bot?.name ?? origin?.botName ?? t('workspace.inboxSystem')].filter(Boolean).join(' · ')
  const { conversationId, messageId } = origin ?? {}
  const title = conversationId ? origin?.conversationTitle || t('workspace.inboxUntitled') : t('workspace.inboxNoConversation')

  const open = (): void =>
    void run(async (signal) => {
      if (!conversationId) return
      const target = await locateConversation(requirePeer(peer), conversationId, signal, workspace.getSnapshot(), origin?.botId ?? undefined)
      if (!signal.aborted) navigate({ ...target, ...(messageId && { focus: { messageId } }) })
    })
  return (
    <footer className={styles['origin']}>
      {bot && <BotAvatar bot={bot} size={20} label="" />}
      <p>
        <strong>{who}</strong>
        <span>{title}</span>
        <time dateTime={at}>{inboxAge(at, now, language, t)}</time>
      </p>
      {conversationId && <Button variant="ghost" loading={busy} onClick={open}>{t('workspace.inboxOpenChat')}</Button>}
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </footer>
  )
}
