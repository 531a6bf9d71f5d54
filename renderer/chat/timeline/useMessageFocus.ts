/*
 * Takes the requested focus from the navigation, has the history read back until that message is
 * loaded, then scrolls to it and highlights it for a moment. The outcome ends up in one state, as
 * a highlight, a notice or both. A focus is consumed once it was dealt with or the person acted in
 * the scroller; a changed focus or an unmount just stops the lookup.
 */
import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import { flushSync } from 'react-dom'

import { type ChatView, useNavigation } from '../../base/navigation.ts'
import { showRow } from '../../kit/showRow.ts'
import { findMessage, type MessageHistory } from './findMessage.ts'

type Focus = NonNullable<ChatView['focus']>

const LIMIT_MS = 30_000
const HIGHLIGHT_MS = 2_000

export interface MessageFocus {
  /** Where the person was led a moment ago. */
  highlight?: Focus | undefined
  /** Why the person isn't there. */
  notice?: 'failed' | 'missing' | 'stepMissing' | undefined
}

/** Leads the person to the message, or the step of one, that a link or a search asks for, unless they go elsewhere meanwhile. */
export function useMessageFocus(history: MessageHistory | undefined, scroller: RefObject<HTMLElement | null>): MessageFocus {
  const { view, consumeChatFocus } = useNavigation()
  const focus = view.name === 'chat' ? view.focus : undefined
  const [state, setState] = useState<MessageFocus>({})

  const show = useEffectEvent((found: Focus): void => {
    // What was just read has to be on the page before it can be shown.
    flushSync(() => setState({ highlight: found }))
    // The row comes first, because the step is looked for inside the element that `showRow` gives
    // back.
    const row = scroller.current && showRow(scroller.current, found.messageId)
    const { toolCallId } = found
    const step = toolCallId === undefined ? undefined : row?.querySelector(`[data-tool-call-id="${CSS.escape(toolCallId)}"]`)
    step?.scrollIntoView({ block: 'center' })
    // Without a row the highlight is dropped; with a row but no such step the message stays
    // highlighted beside the notice.
    if (!row) setState({ notice: 'missing' })
    else if (toolCallId !== undefined && !step) setState({ highlight: found, notice: 'stepMissing' })
  })
  const miss = useEffectEvent((notice: 'failed' | 'missing'): void => {
    setState({ notice })
    // Zero is the end of the list, so a failed search leaves the person at the newest message.
    scroller.current?.scrollTo(0, 0)
  })

  useEffect(() => {
    if (!focus || !history) return
    const lookup = new AbortController()
    const look = async (): Promise<void> => {
      // Two ways to stop, kept apart: running out of time still leads to an outcome that is shown,
      // while an abort of `lookup` ends silently at the check below.
      const signal = AbortSignal.any([lookup.signal, AbortSignal.timeout(LIMIT_MS)])
      const outcome = await findMessage(history, focus.messageId, signal).catch(() => 'failed' as const)
      if (lookup.signal.aborted) return
      if (outcome === 'found') show(focus)
      else miss(outcome)
      consumeChatFocus(focus)
    }
    const cancel = (): void => {
      lookup.abort()
      consumeChatFocus(focus)
    }
    const element = scroller.current
    const acts = ['wheel', 'touchstart', 'pointerdown', 'keydown'] as const
    // The shared signal removes all four listeners at once when the lookup is aborted, whether by
    // one of them or by the cleanup.
    for (const act of acts) element?.addEventListener(act, cancel, { once: true, passive: true, signal: lookup.signal })
    void look()
    return () => lookup.abort()
  }, [focus, history, scroller, consumeChatFocus])

  const { highlight } = state
  useEffect(() => {
    if (!highlight) return
    // Compared by identity, so that the timer clears only its own highlight; a `stepMissing`
    // notice outlasts it.
    const timer = setTimeout(() => setState((now) => (now.highlight === highlight ? { ...now, highlight: undefined } : now)), HIGHLIGHT_MS)
    return () => clearTimeout(timer)
  }, [highlight])
  return state
}
