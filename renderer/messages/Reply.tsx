import type { Message } from '#contract/chat/message.ts'
import { messageFailureCode } from '#contract/chat/usage.ts'

import type { AvatarState } from '../kit/avatarPaths.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { useT } from '../kit/texts.ts'
import styles from './ChatMessage.module.css'
import { Failure } from './Failure.tsx'
import { ReplyContent } from './ReplyContent.tsx'
import { useMessageScene } from './scene.ts'
import type { ShownMessage } from './shownMessage.ts'
import { ToolActivity } from './tools/ToolActivity.tsx'

const hasRun = (message: Message): message is Message & { runId: string } => message.runId !== null

/** What a Bot answered, with all that it did for it. */
export function Reply(shown: ShownMessage) {
  const { message, turn, activity, highlight, isQueued = false } = shown
  const t = useT()
  const { bot, name, groupId, ...scene } = useMessageScene()
  const { id, content, status } = message
  const botId = message.botId ?? scene.botId
  const failure = messageFailureCode(message)
  const isStreaming = status === 'streaming'
  const isWaiting = activity?.approvals.some((approval) => approval.status === 'pending') ?? false
  const isBlank = content.trim() === ''
  const steps = hasRun(message) && (
    <ToolActivity message={message} botId={botId} activity={activity} focusToolCallId={highlight?.toolCallId} slim={!groupId} />
  )
  return (
    <div
      role="article"
      aria-label={name}
      aria-busy={isStreaming}
      data-message-id={id}
      data-continued={turn?.isContinued || undefined}
      data-highlight={highlight && true}
      className={styles['reply']}
    >
      <BotAvatar bot={bot} size={28} label="" state={avatarState({ isStreaming, isQueued, isWaiting, hasFailed: failure !== undefined })} />
      <div className={styles['column']}>
        {groupId && steps}
        {!isBlank && <ReplyContent message={message} botId={botId} isPaused={isWaiting} />}
        {!groupId && steps}
        {isBlank && isStreaming && <p role="status" className={styles['typing']}>{t(isWaiting ? 'approval.pending' : 'chat.thinking')}</p>}
        {failure && <Failure {...shown} code={failure} />}
        {status === 'aborted' && <p className={styles['note']}>{t(isBlank ? 'chat.stoppedEmpty' : 'chat.stopped')}</p>}
      </div>
    </div>
  )
}

interface AtWork {
  isStreaming: boolean
  isQueued: boolean
  isWaiting: boolean
  hasFailed: boolean
}

function avatarState({ isStreaming, isQueued, isWaiting, hasFailed }: AtWork): AvatarState {
  if (!isStreaming) return hasFailed ? 'blocked' : 'idle'
  if (isQueued) return 'idle'
  return isWaiting ? 'waiting' : 'working'
}
