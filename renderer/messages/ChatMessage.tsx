import { memo } from 'react'

import { OwnMessage } from './OwnMessage.tsx'
import { Reply } from './Reply.tsx'
import type { ShownMessage } from './shownMessage.ts'

/** One message of any conversation. */
export const ChatMessage = memo((shown: ShownMessage) => (shown.message.role === 'user' ? <OwnMessage {...shown} /> : <Reply {...shown} />))
