/*
 * Turns a pending navigation request from the RPC context into calls on the page's navigation.
 * Shell requests and plain Bot panel requests are carried out at once and then consumed. A request
 * with a conversation is looked up through the peer first, and a newer request or an unmount
 * cancels that lookup. When the lookup fails, the hook returns true until the notice time is over
 * or another request arrives.
 */
import { useEffect, useState } from 'react'

import type { ShellNavigation } from '#contract/app/navigation.ts'

import { type NavigationOperations, useNavigation } from '../base/navigation.ts'
import { useRpc } from '../base/rpc.ts'
import { topicView } from '../common/topicView.ts'
import { dialogs, screens } from './places.ts'

/**
 * Upper limit for finding a conversation; after 30 seconds the search counts as failed.
 */
const SEARCH_MS = 30_000
const NOTICE_MS = 8_000

/**
 * Goes where something outside the page asks for, such as a menu of the system or a link. Tells for a while when there was
 * no such place.
 */
export function useNavigationRequests(onboarded: boolean): boolean {
  const { peer, navigation, consumeNavigation } = useRpc()
  const { navigate, openSettings, closeSettings, openWorkspace, openBotPanel, showDialog } = useNavigation()
  const [lost, setLost] = useState(false)
  const [latest, setLatest] = useState(navigation)
  // Compares during render, so an old notice is gone before the new request is shown. A request
  // that becomes null leaves the notice alone, or consuming a failed request would hide it at
  // once.
  if (latest !== navigation) {
    setLatest(navigation)
    if (navigation) setLost(false)
  }

  useEffect(() => {
    // Before the first questions are answered there is nowhere to go, except to an answer that somebody brings along.
    if (!peer || !navigation || (!onboarded && !('view' in navigation && navigation.view === 'provider-import'))) return
    // Only shell requests carry a `view`; the others name a Bot.
    if ('view' in navigation) {
      closeSettings()
      openShell(navigation, { navigate, openSettings, openWorkspace, showDialog })
      consumeNavigation(navigation)
      return
    }
    const { botId, tab, conversationId, messageId } = navigation
    if (conversationId === undefined) {
      closeSettings()
      openBotPanel(botId, tab)
      consumeNavigation(navigation)
      return
    }
    // Two reasons to stop are kept apart. A timeout leaves `superseded` untouched, so the failure
    // is shown and the request consumed. A cleanup aborts `superseded`, and then the late result
    // must neither navigate, nor show a notice, nor consume anything.
    const superseded = new AbortController()
    const signal = AbortSignal.any([superseded.signal, AbortSignal.timeout(SEARCH_MS)])
    topicView(peer, { botId, topicId: conversationId, messageId }, signal)
      .then(
        (view) => {
          if (superseded.signal.aborted) return
          navigate(view)
          openBotPanel(botId, tab, true)
        },
        () => !superseded.signal.aborted && setLost(true),
      )
      .finally(() => !superseded.signal.aborted && consumeNavigation(navigation))
    return () => superseded.abort()
  }, [peer, navigation, onboarded, consumeNavigation, navigate, openSettings, closeSettings, openWorkspace, openBotPanel, showDialog])

  useEffect(() => {
    if (!lost) return
    // The third argument is handed to `setLost`, so this sets it to false after 8 seconds.
    const timer = setTimeout(setLost, NOTICE_MS, false)
    return () => clearTimeout(timer)
  }, [lost])
  return lost
}

type Ways = Pick<NavigationOperations, 'navigate' | 'openSettings' | 'openWorkspace' | 'showDialog'>

function openShell(request: ShellNavigation, { navigate, openSettings, openWorkspace, showDialog }: Ways): void {
  // Serves as the key of a dialog or as the id of a new draft, so asking twice for the same place
  // gives two distinct ones.
  const key = crypto.randomUUID()
  switch (request.view) {
    // Where there is nothing to show yet, the window stays where it is.
    case 'inbox': return screens.inbox && openWorkspace({ name: 'inbox' })
    case 'settings': return openSettings('general')
    case 'about':
    case 'updates': return showDialog({ owner: 'app-panel', key, state: request.view })
    case 'provider-import': return showDialog({ owner: 'provider-import', key, state: request.preview })
    case 'role-import': {
      const { kind, id, version } = request
      // The dialog knows two kinds, so whatever isn't a group opens as a Bot, while `target` keeps
      // the kind that was asked for.
      return showDialog({ owner: 'new-chat', key, state: { kind: kind === 'group' ? 'group' : 'bot', target: { kind, id, version } } })
    }
    case 'group': {
      const { groupId, threadId, messageId } = request
      return navigate({ name: 'chat', groupId, threadId, focus: messageId === undefined ? undefined : { messageId } })
    }
    case 'new-chat':
      // The dialog opens only when no Bot is named and one is registered under `new-chat`;
      // otherwise a draft chat opens directly.
      return request.botId === undefined && dialogs['new-chat']
        ? showDialog({ owner: 'new-chat', key, state: { kind: 'bot' } })
        : navigate({ name: 'chat', botId: request.botId, draftId: key })
  }
}
