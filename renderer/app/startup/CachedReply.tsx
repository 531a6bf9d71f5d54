import type { SnapshotConversation } from '../../base/startup/display.ts'
import list from '../../chat/MessageList.module.css'
import { Paragraphs } from '../../chat/Paragraphs.tsx'
import { CachedAvatar } from '../../kit/CachedAvatar.tsx'

export interface CachedReplyProps {
  text: string
  /** Who of a group wrote it. */
  sender?: SnapshotConversation['messages'][number]['sender']
  look?: SnapshotConversation['avatar']
  name: string
}

export function CachedReply({ text, sender, look, name }: CachedReplyProps) {
  return (
    <li className={list['reply']} aria-label={sender?.name ?? name}>
      <CachedAvatar look={sender?.avatar ?? look} size={28} label="" />
      <div className={list['text']}>
        {sender && <p className={list['note']}>{sender.name}</p>}
        <Paragraphs text={text} />
      </div>
    </li>
  )
}
