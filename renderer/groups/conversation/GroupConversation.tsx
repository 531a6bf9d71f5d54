/*
 * Shows a group's conversation as a timeline, together with what its members do and ask for at the
 * moment. Stored messages come from the chat's store; assignments are read for them, and both
 * together decide which steps the shown messages and the live activity still carry. The shown
 * messages then place the notices and set the time from which requests are read. Until history is
 * there, an error or an empty space is drawn instead, and a greeting when there is no message to
 * show.
 */
import { useCallback, useMemo, useRef, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'
import type { ChatNotice } from '#contract/notices/notice.ts'

import { useStore } from '../../base/stores/store.ts'
import { useWorkspace } from '../../base/workspace.ts'
import styles from '../../chat/ChatScreen.module.css'
import type { Chat } from '../../chat/session/useChat.ts'
import { Timeline } from '../../chat/timeline/Timeline.tsx'
import { useMessageFocus } from '../../chat/timeline/useMessageFocus.ts'
import { Unreadable } from '../../chat/Unreadable.tsx'
import type { DraftChange } from '../../common/composerDrafts.ts'
import { useDisplayConversation } from '../../common/useDisplayConversation.ts'
import { StillAvatars } from '../../kit/blinking.ts'
import { useT } from '../../kit/texts.ts'
import { NoticesContext } from '../../messages/notices/stepNotices.ts'
import { usePlacedNotices } from '../../messages/notices/useNotices.ts'
import { useMessageState } from '../../messages/scene.ts'
import { type MembersActivity, noMembers } from '../activity/membersActivity.ts'
import type { GroupController } from '../session/groupSession.ts'
import { AssignmentsContext } from './GroupFooter.tsx'
import { GroupGreeting } from './GroupGreeting.tsx'
import { createShownMessages, shownActivity } from './shownMessages.ts'
import { useApprovalFocus } from './useApprovalFocus.ts'
import { useAssignments } from './useAssignments.ts'
import { useGroupRequests } from './useGroupRequests.ts'

export interface GroupConversationProps {
  group: Group
  members: readonly Bot[]
  chat: Chat<GroupController>
  notices: readonly ChatNotice[]
  live: MembersActivity | undefined
  /** Changes the message that is being written, and goes there. */
  write: (change: DraftChange) => void
}

/** What the person and the members of a group said so far, and what they ask for. */
export function GroupConversation({ group, members, chat: { source, controller }, notices, live, write }: GroupConversationProps) {
  const t = useT()
  const { messages: stored, conversationId, hasMore, loadingMore, historyReady, historyError } = useStore(source, (state) => state)
  const { readOnly } = useMessageState()
  // Asks about the stored messages, not the shown ones, because the shown ones are made from this
  // answer.
  const assignments = useAssignments(group.id, conversationId, stored.map(({ id }) => id))
  // React calls createShownMessages once as the initial state, so shownOf is the function it
  // returns. Its cache must outlive a render, or each message would become a new object whenever
  // the list changes.
  const [shownOf] = useState(createShownMessages)
  const messages = useMemo(() => shownOf(stored, assignments, readOnly), [shownOf, stored, assignments, readOnly])
  const scroller = useRef<HTMLDivElement>(null)
  const readMore = useCallback(() => void controller?.loadMore(), [controller])
  const { highlight, notice } = useMessageFocus(controller, scroller)
  const now = useStore(live ?? noMembers, (state) => state.members)
  const activity = useMemo(() => shownActivity(now, assignments), [now, assignments])
  // Covers the whole group, so runs in the threads of its tasks are included too.
  const queued = useWorkspace(({ runs }) => [...runs].flatMap(([id, { groupId, state }]) => (groupId === group.id && state === 'queued' ? [id] : [])))
  const isQueued = useCallback((runId: string) => queued.includes(runId), [queued])
  // Only now is the beginning of the conversation reached; before that, older messages may still
  // come.
  const complete = historyReady && !hasMore
  const placed = usePlacedNotices(notices, messages, complete)
  // The first shown message sets the start, so reading older messages moves it back. Without a
  // message there is no start, and requests stay unknown.
  const requests = useGroupRequests(group.id, conversationId, messages[0]?.createdAt, activity)
  useApprovalFocus(scroller, requests)
  // An error after history was read once, such as one while reading older messages, does not
  // replace the timeline; it is told at its beginning.
  const failed = historyError && !historyReady
  useDisplayConversation({
    groupId: group.id,
    topicId: conversationId,
    name: group.name,
    bots: members,
    complete,
    messages,
    ready: historyReady,
    failed,
    visible: conversationId === undefined || conversationId === group.conversationId,
  })
  // These early returns stand below all the hooks, since React needs the same hooks in the same
  // order in every render.
  if (failed) return <Unreadable onRetry={() => void controller?.reload()} />
  if (!historyReady) return <div className={styles['space']} />
  // Looks at the shown messages: a topic that holds nothing but members stopped before they did
  // anything is greeted as empty.
  if (messages.length === 0) return <GroupGreeting group={group} members={members} write={write} />
  return (
    <StillAvatars value>
      {notice && <p role="status" className={styles['notice']}>{t(`chat.focus.${notice}`)}</p>}
      <NoticesContext value={placed.all}>
        <AssignmentsContext value={assignments}>
          <Timeline
            name={group.name}
            scroller={scroller}
            messages={messages}
            beginning={complete ? 'complete' : loadingMore ? 'reading' : historyError ? 'failed' : 'more'}
            onMore={readMore}
            isQueued={isQueued}
            notices={placed}
            activity={activity}
            requests={requests}
            highlight={highlight}
          />
        </AssignmentsContext>
      </NoticesContext>
    </StillAvatars>
  )
}
