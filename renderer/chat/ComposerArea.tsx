import { useEffect, useLayoutEffect } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { useStore } from '../base/stores/store.ts'
import { directDraftKey, useComposerDrafts } from '../common/composerDrafts.ts'
import { runErrorText } from '../common/failureText.ts'
import { Composer } from '../composer/Composer.tsx'
import { useT } from '../kit/texts.ts'
import styles from './ComposerArea.module.css'
import type { ChatTarget } from './session/snapshot.ts'
import type { Chat } from './session/useChat.ts'

export interface ComposerAreaProps {
  bot: Bot
  chat: Chat
  target: ChatTarget
}

/** What can be done next in a conversation: above all, write. */
export function ComposerArea({ bot, chat: { source, controller }, target }: ComposerAreaProps) {
  const t = useT()
  const drafts = useComposerDrafts()
  const { conversationId, runId, requestError } = useStore(source, (chat) => ({
    conversationId: chat.conversationId,
    runId: chat.runId,
    requestError: chat.requestError,
  }))
  const newKey = directDraftKey(bot.id, target.draftId)
  const draftKey = conversationId === undefined ? newKey : directDraftKey(bot.id)
  // A new topic is found again by its Bot once it exists.
  useLayoutEffect(() => drafts.move(newKey, draftKey), [drafts, newKey, draftKey])
  useEffect(() => {
    const settle = (): void => drafts.settle(draftKey, source.getSnapshot().messages)
    settle()
    return source.subscribe(settle)
  }, [drafts, draftKey, source])

  const send = async (): Promise<void> => {
    const outgoing = drafts.take(draftKey)
    if (!(await controller?.send(outgoing))) drafts.giveBack(draftKey, outgoing)
  }
  return (
    <footer className={styles['area']}>
      {requestError && <p role="alert" className={styles['error']}>{runErrorText(requestError.code, t)}</p>}
      <Composer
        name={bot.name}
        bot={bot}
        draftKey={draftKey}
        conversation={source}
        acceptsImages
        running={runId !== undefined}
        ready={controller !== undefined}
        onSend={() => void send()}
        onStop={() => void controller?.abort()}
      />
    </footer>
  )
}
