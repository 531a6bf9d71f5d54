import { useEffect, useLayoutEffect } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { useNavigation } from '../base/navigation.ts'
import { useStore } from '../base/stores/store.ts'
import { useWorkspace, useWorkspaceSource } from '../base/workspace.ts'
import { directDraftKey, useComposerDrafts } from '../common/composerDrafts.ts'
import { useDisplayConversation } from '../common/useDisplayConversation.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { StillAvatars } from '../kit/blinking.ts'
import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import { useReadWhileShown } from '../sidebar/useReadWhileShown.ts'
import styles from './ChatScreen.module.css'
import { Composer } from './Composer.tsx'
import { MessageList } from './MessageList.tsx'
import { targetKey } from './session/controllers.ts'
import type { ChatTarget } from './session/snapshot.ts'
import { useChat } from './session/useChat.ts'
import { useShownBot } from './useShownBot.ts'

/** The conversation that is open. */
export function ChatScreen() {
  const { view } = useNavigation()
  const { refresh } = useWorkspaceSource()
  const bot = useShownBot()
  const error = useWorkspace((workspace) => workspace.error)
  useReadWhileShown(useWorkspace(({ entries }) => entries.find(({ conversationKey }) => conversationKey === `dm:${bot?.id}`)))
  if (!bot) return <main className={styles['screen']}>{error && <Unreadable onRetry={() => void refresh()} />}</main>
  const { topicId, draftId } = view.name === 'chat' ? view : {}
  const target = { botId: bot.id, topicId, draftId }
  return <BotChat key={targetKey(target)} bot={bot} target={target} />
}

function BotChat({ bot, target }: { bot: Bot; target: ChatTarget }) {
  const t = useT()
  const { source, controller } = useChat(target)
  const { messages, runId, conversationId, hasMore, historyReady, historyError, requestError } = useStore(source, (chat) => chat)
  const drafts = useComposerDrafts()
  const newKey = directDraftKey(bot.id, target.draftId)
  const draftKey = conversationId === undefined ? newKey : directDraftKey(bot.id)
  // A new topic is found again by its Bot once it exists.
  useLayoutEffect(() => {
    if (newKey !== draftKey) drafts.move(newKey, draftKey)
  }, [drafts, newKey, draftKey])
  useEffect(() => drafts.settle(draftKey, messages), [drafts, draftKey, messages])

  const send = async (): Promise<void> => {
    const outgoing = drafts.take(draftKey)
    const arrived = await controller?.send(outgoing)
    if (!arrived) drafts.giveBack(draftKey, outgoing)
  }
  const isNew = historyReady && messages.length === 0
  const complete = historyReady && !hasMore
  const failed = historyError && !historyReady
  useDisplayConversation({
    botId: bot.id,
    topicId: conversationId,
    name: bot.name,
    bot,
    complete,
    messages,
    ready: historyReady,
    failed,
    visible: true,
  })
  return (
    <main className={styles['screen']}>
      {!isNew && (
        <header className={styles['header']}>
          <BotAvatar bot={bot} size={28} state={runId ? 'working' : 'idle'} />
          <h1 title={bot.name}>{bot.name}</h1>
        </header>
      )}
      {isNew && (
        <div className={styles['greeting']}>
          <BotAvatar bot={bot} size={72} />
          <h1>{t('chat.greeting')}</h1>
          <p>{t('chat.greetingHint', { name: bot.name })}</p>
        </div>
      )}
      {!historyReady && (failed ? <Unreadable onRetry={() => void controller?.reload()} /> : <div className={styles['space']} />)}
      {historyReady && !isNew && <StillAvatars value><MessageList bot={bot} messages={messages} complete={complete} /></StillAvatars>}
      <Composer
        name={bot.name}
        draftKey={draftKey}
        running={runId !== undefined}
        ready={controller !== undefined}
        error={requestError && !messages.some(({ id }) => id === requestError.messageId) ? requestError.code : undefined}
        onSend={() => void send()}
        onStop={() => void controller?.abort()}
      />
    </main>
  )
}

function Unreadable({ onRetry }: { onRetry: () => void }) {
  const t = useT()
  return (
    <div className={styles['greeting']}>
      <p role="alert">{t('chat.historyFailed')}</p>
      <Button variant="secondary" onClick={onRetry}>{t('common.retry')}</Button>
    </div>
  )
}
