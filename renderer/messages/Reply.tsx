/*
 * Puts together all that belongs to one answer of a Bot: avatar, steps, text, attachments,
 * questions, receipt, and what to do after a failure or a stop. `Reply` first derives a set of
 * flags from the message, its turn and the live activity, and the parts are then switched by these
 * flags alone or together. While the reply streams, `NowLine` fills the gap that text and steps
 * leave. Groups differ from a single Bot in the order of steps and text, in the speaker's name and
 * in whose files are listed.
 */
import { attachmentOverflow } from '#contract/attachments/overflow.ts'
import type { Message } from '#contract/chat/message.ts'
import { messageFailureCode } from '#contract/chat/usage.ts'
import type { AgentErrorCode } from '#contract/runs/errorCode.ts'
import { userQuestionPause } from '#contract/execution/question.ts'

import { TurnCard } from '../changes/cards/TurnCard.tsx'
import { mayHaveWritten } from '../changes/cards/writingTools.ts'
import { ExecutionCards } from '../execution/cards/ExecutionCards.tsx'
import { PauseLine } from '../execution/cards/PauseLine.tsx'
import { BotAvatar, botAvatarLook } from '../kit/Avatar.tsx'
import type { AvatarState } from '../kit/avatarPaths.ts'
import { accentTone } from '../kit/pageTone.ts'
import { useT } from '../kit/texts.ts'
import { QuestionCard } from '../questions/QuestionCard.tsx'
import { MessageAttachments } from './attachments/MessageAttachments.tsx'
import styles from './ChatMessage.module.css'
import { Failure } from './Failure.tsx'
import { RunReceipt } from './receipts/RunReceipt.tsx'
import { NamedFiles } from './NamedFiles.tsx'
import { InterruptedRecovery, interruptedMessage } from './recovery/InterruptedRecovery.tsx'
import { ModelRecovery } from './recovery/ModelRecovery.tsx'
import { ReplyContent } from './ReplyContent.tsx'
import { RunActivityLine } from './RunActivityLine.tsx'
import { useMessageScene, useMessageState } from './scene.ts'
import type { MessageActivity, ShownMessage } from './shownMessage.ts'
import { ToolActivity } from './tools/ToolActivity.tsx'
import { useSpeaker } from './useSpeaker.ts'

/**
 * Narrows `runId` to a string, which the parts that need a run rely on; a message without one gets
 * neither steps nor a receipt.
 */
const hasRun = (message: Message): message is Message & { runId: string } => message.runId !== null

/** A run that could not begin has done nothing that a receipt could tell. */
const NOT_BEGUN: ReadonlySet<AgentErrorCode | null> = new Set([
  'agent_unavailable', 'agent_group_task_required', 'agent_folder_required', 'agent_login_required', 'agent_unconfirmed', 'image_unsupported',
])
/**
 * A finished reply without an error passes, since its `null` code isn't in `NOT_BEGUN`. A
 * streaming one doesn't, so the receipt comes only at the end.
 */
const hasReceipt = (message: Message): message is Message & { runId: string } =>
  hasRun(message) && message.role === 'assistant' && message.status !== 'streaming' && !NOT_BEGUN.has(message.errorCode)

/** What a Bot answered, with all that it did for it. */
export function Reply(shown: ShownMessage) {
  const { message, turn, activity, highlight, isQueued = false } = shown
  const t = useT()
  const { groupId, Footer, ...scene } = useMessageScene()
  const { bot, name } = useSpeaker(message)
  const { readOnly } = useMessageState()
  const { id, content, status } = message
  // A message that names no Bot of its own is taken to be from the scene's Bot.
  const botId = message.botId ?? scene.botId
  const failure = messageFailureCode(message)
  const isStreaming = status === 'streaming'
  // One pending approval is enough; without live activity nothing counts as waiting.
  const isWaiting = activity?.approvals.some((approval) => approval.status === 'pending') ?? false
  const isBlank = content.trim() === ''
  // Undefined and null differ here: undefined falls back to this message's id, while null means
  // that this reply shows no receipt. Writing `??` instead would turn that null into an id and
  // bring the receipt back.
  const receiptId = turn?.receiptId === undefined ? id : turn.receiptId
  const overflow = attachmentOverflow(message)
  const question = userQuestionPause(message)
  const showsReceipt = hasReceipt(message) && !readOnly && receiptId !== null
  // What a run made stands together under its last reply, where one Bot answers alone.
  const files = groupId || !turn ? [message] : (turn.withFiles ?? [])
  // Looks at the recorded tools, of the whole turn if there is one, and at the live ones too. The
  // result decides both whether file names in the reply become links and whether the receipt
  // carries the card with changes.
  const hasWritten = mayHaveWritten(turn?.tools ?? message.tools) || mayHaveWritten(activity?.tools)
  // Approvals are asked for inline only if `showsRequests` is exactly false; left undefined, they
  // are not.
  const steps = hasRun(message) && (
    <ToolActivity message={message} botId={botId} activity={activity} focusToolCallId={highlight?.toolCallId} inlineApprovals={shown.showsRequests === false} slim={!groupId} />
  )
  // In a group the steps stand above the text, with a single Bot below it. It is built once,
  // because the same content is drawn either inside `NamedFiles` or bare.
  const said = (
    <>
      {groupId && steps}
      {!isBlank && <ReplyContent message={message} botId={botId} isPaused={isWaiting} />}
      {!groupId && steps}
    </>
  )
  // The end of the column handles an aborted reply. An interrupted one offers its own recovery
  // unless read-only. Any other gets a note if it is blank or has no receipt, so a stopped reply
  // with text and a receipt shows no note. Switching the model is offered unless the turn says
  // that this reply isn't its last.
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
        {groupId && !turn?.isContinued && <p className={styles['speaker']} style={accentTone(botAvatarLook(bot).color)}>{name}</p>}
        {hasWritten && hasRun(message) ? <NamedFiles runId={message.runId}>{said}</NamedFiles> : said}
        {files.map(({ id: messageId, attachments }) => (
          <MessageAttachments key={messageId} attachments={attachments} messageId={messageId} readOnly={readOnly} />
        ))}
        {question ? <QuestionCard message={message} pause={question} /> : <PauseLine message={message} />}
        <ExecutionCards message={message} />
        {overflow && <p className={styles['note']}>{t('chat.attachmentOverflow', { ...overflow })}</p>}
        {Footer && <Footer message={message} />}
        {showsReceipt && (
          <RunReceipt runId={message.runId} messageId={receiptId} changes={hasWritten && <TurnCard runId={message.runId} />} />
        )}
        {isStreaming && <NowLine activity={activity} isWaiting={isWaiting} isBlank={isBlank} isQueued={isQueued} />}
        {failure && <Failure {...shown} code={failure} />}
        {status === 'aborted' && (interruptedMessage(message) ? (
          !readOnly && <InterruptedRecovery message={message} botId={botId} />
        ) : (
          <>
            {/* The receipt says as well that the run was stopped. */}
            {(isBlank || !showsReceipt) && <p className={styles['note']}>{t(isBlank ? 'chat.stoppedEmpty' : 'chat.stopped')}</p>}
            {!readOnly && turn?.isLast !== false && <div><ModelRecovery message={message} /></div>}
          </>
        ))}
      </div>
    </div>
  )
}

interface NowLineProps {
  activity?: MessageActivity | undefined
  isWaiting: boolean
  isBlank: boolean
  isQueued: boolean
}

/** What the Bot does at this moment, unless one of its steps or its growing answer shows it. */
function NowLine({ activity, isWaiting, isBlank, isQueued }: NowLineProps) {
  const t = useT()
  const now = activity?.runActivity
  // A running or pending tool already shows as a step, so a second line about it would repeat it.
  const isShown = activity?.tools.some(({ status }) => status === 'running' || status === 'pending') ?? false
  // The order of these checks matters: waiting for approval comes before queued, and both before
  // the current activity. Once the reply has text, the first two return false, which draws nothing
  // and also keeps the later lines from showing.
  if (isWaiting) return isBlank && <p role="status" className={styles['note']}>{t('approval.pending')}</p>
  if (isQueued) return isBlank && <p role="status" className={styles['note']}>{t('chat.queued')}</p>
  // Unlike the other lines, this one may appear below text that has already begun.
  if (now) return !isShown && <RunActivityLine activity={now} />
  return isBlank && !isShown && <p role="status" className={styles['typing']}>{t('chat.thinking')}</p>
}

interface AtWork {
  isStreaming: boolean
  isQueued: boolean
  isWaiting: boolean
  hasFailed: boolean
}

/**
 * A failure shows only once streaming has ended. Queued wins over waiting here, the other way
 * round than in `NowLine`.
 */
function avatarState({ isStreaming, isQueued, isWaiting, hasFailed }: AtWork): AvatarState {
  if (!isStreaming) return hasFailed ? 'blocked' : 'idle'
  if (isQueued) return 'idle'
  return isWaiting ? 'waiting' : 'working'
}
