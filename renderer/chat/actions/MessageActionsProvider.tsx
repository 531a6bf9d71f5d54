/*
 * Puts the actions on messages into a context for everything below it, and shows the dialogs that
 * two of them lead to. Forwarding and retrying just store the message in state, which opens the
 * matching dialog; closing clears it again. Quoting writes into the composer's draft under the
 * given key.
 */
import { type ReactNode, useMemo, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Message } from '#contract/chat/message.ts'

import { useComposerDrafts } from '../../common/composerDrafts.ts'
import { type MessageActions, MessageActionsContext } from './MessageActions.ts'
import { RetryDialog } from './RetryDialog.tsx'
import { Selection } from './selection.ts'
import { TransferDialog } from './TransferDialog.tsx'
import { Translations } from './translations.ts'

export interface MessageActionsProviderProps {
  /** Whom a direct conversation is with: only such a one can begin anew from a message. */
  bot?: Bot
  draftKey: string
  children: ReactNode
}

/** Lets the person do something with the messages of one conversation. */
export function MessageActionsProvider({ bot, draftKey, children }: MessageActionsProviderProps) {
  const drafts = useComposerDrafts()
  // The initializer runs once per mount, so both objects outlive every render, and also a change
  // of the draft key.
  const [{ selection, translations }] = useState(() => ({ selection: new Selection(), translations: new Translations() }))
  const [forwarded, forward] = useState<Message>()
  const [retried, retry] = useState<Message>()
  // Without it retry is left undefined in the context, and the tools leave out their menu entry.
  const canRetry = bot !== undefined && bot.category !== 'image'
  // Memoized because a new context value renders all its consumers again, which here means the
  // tools of every message.
  const actions = useMemo(
    (): MessageActions => ({
      selection,
      translations,
      quote: (message) => drafts.write(draftKey, { replyTo: message }),
      forward,
      retry: canRetry ? retry : undefined,
    }),
    [selection, translations, drafts, draftKey, canRetry],
  )
  return (
    <MessageActionsContext value={actions}>
      {children}
      {forwarded && <TransferDialog messages={[forwarded]} close={() => forward(undefined)} onDone={() => forward(undefined)} />}
      {bot && retried && <RetryDialog botId={bot.id} message={retried} close={() => retry(undefined)} />}
    </MessageActionsContext>
  )
}
