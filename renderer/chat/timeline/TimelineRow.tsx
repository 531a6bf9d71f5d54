/*
 * Draws one timeline row according to its kind. A message row stacks what belongs above the
 * message, the message inside its tools, and the memory notices below. What concerns only the
 * start of the history arrives as fields of the first message, so it is drawn within that row.
 */
import { useToday } from '../../common/useToday.ts'
import { Button } from '../../kit/Button.tsx'
import { useT, useTexts } from '../../kit/texts.ts'
import { MessageMemoryNotices } from '../../memory/notices/MessageMemoryNotices.tsx'
import { ChatMessage } from '../../messages/ChatMessage.tsx'
import { NoticeLines } from '../../messages/notices/NoticeLines.tsx'
import { MessageTools } from '../actions/MessageTools.tsx'
import { MemberRequest } from './MemberRequest.tsx'
import { MessageTime } from './MessageTime.tsx'
import type { Beginning as BeginningState, MessageRow, TimelineRow } from './rows.ts'
import styles from './Timeline.module.css'

export function Row({ item }: { item: TimelineRow }) {
  switch (item.kind) {
    case 'message':
      return <MessageWithTime item={item} />
    case 'request':
      return <div className={styles['row']}><MemberRequest request={item.request} /></div>
    case 'end':
      return <div className={styles['row']}><NoticeLines notices={item.notices} /></div>
  }
}

/**
 * `complete` gives only a closing line. The other states share one button: it loads earlier
 * messages, shows progress while `reading`, and becomes a retry under an alert after `failed`.
 */
function Beginning({ state, onMore }: { state: BeginningState; onMore?: (() => void) | undefined }) {
  const t = useT()
  return (
    <div className={styles['beginning']}>
      {state === 'complete' && t('chat.noMoreHistory')}
      {state === 'failed' && <p role="alert">{t('chat.earlierFailed')}</p>}
      {state !== 'complete' && (
        <Button variant="ghost" loading={state === 'reading'} onClick={onMore}>{t(state === 'failed' ? 'common.retry' : 'chat.loadEarlier')}</Button>
      )}
    </div>
  )
}

function MessageWithTime({ item }: { item: MessageRow }) {
  // Takes out what the row itself needs; the rest goes to `ChatMessage` as its props, so a field
  // added to `MessageRow` reaches it too unless it is named here.
  const { kind: _kind, id: _id, previousAt, isLast, beginning, onMore, notices, ...shown } = item
  const { language, t } = useTexts()
  // The day is passed down as a prop because `MessageTime` is memoized and would otherwise keep an
  // old label.
  const today = useToday()
  return (
    <div className={styles['row']}>
      {beginning && <Beginning state={beginning} onMore={onMore} />}
      {notices && <NoticeLines notices={notices} />}
      <MessageTime at={shown.message.createdAt} previousAt={previousAt} firstTopicMessage={beginning === 'complete'} today={today} language={language} t={t} />
      <MessageTools message={shown.message} origin={shown.turn?.origin} isLast={isLast}>
        <ChatMessage {...shown} />
      </MessageTools>
      <MessageMemoryNotices message={shown.message} />
    </div>
  )
}
