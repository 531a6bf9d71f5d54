/*
 * Renders one reply of the cached conversation: an avatar beside an optional sender line and the
 * text in paragraphs. In a group the sender's name and look win, and the conversation's own `name`
 * and `look` step in where the sender has none.
 */
import type { SnapshotConversation } from '../../base/startup/display.ts'
import { CachedAvatar } from '../../kit/CachedAvatar.tsx'
import message from '../../messages/ChatMessage.module.css'
import { Paragraphs } from '../../messages/Paragraphs.tsx'
import content from '../../messages/ReplyContent.module.css'

export interface CachedReplyProps {
  text: string
  /** Who of a group wrote it. */
  sender?: SnapshotConversation['messages'][number]['sender']
  /**
   * Also used for a sender without an avatar, since the fallback tests the avatar and not the
   * sender.
   */
  look?: SnapshotConversation['avatar']
  name: string
}

export function CachedReply({ text, sender, look, name }: CachedReplyProps) {
  return (
    <div className={message['reply']} aria-label={sender?.name ?? name}>
      <CachedAvatar look={sender?.avatar ?? look} size={28} label="" />
      <div className={message['column']}>
        {sender && <p className={message['note']}>{sender.name}</p>}
        <div className={content['answer']}><Paragraphs text={text} /></div>
      </div>
    </div>
  )
}
