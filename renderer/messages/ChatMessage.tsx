/*
 * Picks the view for a message: a routine notice goes first, then a system event, and only then
 * does the role decide.
 */
import { memo } from 'react'

import { systemEventOf } from '#contract/chat/systemEvent.ts'

import { OwnMessage } from './OwnMessage.tsx'
import { Reply } from './Reply.tsx'
import { RoutineNoticeLine, routineNoticeOf } from './RoutineNoticeLine.tsx'
import type { ShownMessage } from './shownMessage.ts'
import { SystemEventLine } from './SystemEventLine.tsx'

/** One message of any conversation. */
export const ChatMessage = memo((shown: ShownMessage) => {
  const routine = routineNoticeOf(shown.message)
  if (routine) return <RoutineNoticeLine notice={routine} />
  // Asked before the role, because such a message can carry the role user and would pass for the
  // person's words.
  const event = systemEventOf(shown.message)
  if (event) return <SystemEventLine message={shown.message} event={event} />
  return shown.message.role === 'user' ? <OwnMessage {...shown} /> : <Reply {...shown} />
})
