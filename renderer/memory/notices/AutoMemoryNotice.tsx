/*
 * Shows one accepted proposal with buttons to take it back or to open the memory, and lets it go
 * by itself after a wait and a short fade. The notice does not remove itself: it tells the store,
 * whose dismissed keys decide what MessageMemoryNotices renders.
 */
import { useEffect, useState } from 'react'

import type { MemoryProposal } from '#contract/memory/proposal.ts'

import { Button } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { prefersReducedMotion } from '../../kit/motion.ts'
import { useT } from '../../kit/texts.ts'
import { useOpenMemory } from '../useOpenMemory.ts'
import { AUTO_NOTICE_MS, type MemoryNotices } from './memoryNotices.ts'
import styles from './notices.module.css'

const FADE_MS = 180

export interface AutoMemoryNoticeProps {
  proposal: MemoryProposal
  notices: MemoryNotices
  busy: boolean
  /** As long as it can be taken back; others fade, unless somebody is at them. */
  stays: boolean
}

/** What the Bot has remembered without asking. */
export function AutoMemoryNotice({ proposal, notices, busy, stays }: AutoMemoryNoticeProps) {
  const t = useT()
  const openMemory = useOpenMemory()
  const [held, setHeld] = useState(false)
  const [fading, setFading] = useState(false)
  // Each default may use the names before it, so scope has to come before ownerId. A proposal with
  // neither opens { scope: 'bot', ownerId: botId }.
  const { action, text, botId, scope = 'bot', ownerId = scope === 'user' ? 'user' : botId } = proposal
  const rests = stays || held || busy
  // Runs in two rounds: after 12,000 ms it sets fading, which starts the effect again, and 180 ms
  // later the notice is dismissed. With reduced motion the first round dismisses at once. A new
  // proposal object starts the current round afresh.
  useEffect(() => {
    if (rests) return
    const isQuick = prefersReducedMotion()
    const timer = setTimeout(
      () => (fading || isQuick ? notices.dismiss(proposal) : setFading(true)),
      fading ? (isQuick ? 0 : FADE_MS) : AUTO_NOTICE_MS,
    )
    return () => clearTimeout(timer)
  }, [rests, fading, notices, proposal])
  // Resetting the fade gives the full wait again once the pointer or focus leaves, not just the
  // last 180 ms.
  const hold = (): void => {
    setHeld(true)
    setFading(false)
  }
  return (
    <div
      className={styles['notice']}
      data-fading={(fading && !rests) || undefined}
      onPointerEnter={hold}
      onPointerLeave={() => setHeld(false)}
      onFocus={hold}
      onBlur={() => setHeld(false)}
    >
      <Icon name="star" size={14} />
      <p>
        <strong>{t(`group.memoryAction.${action}`)}</strong> {text}
        <small>{t(`memorySettings.scope.${scope}`)}</small>
      </p>
      <Button variant="ghost" disabled={busy} onClick={() => void notices.undo(proposal)}>{t('workspace.undo')}</Button>
      <Button variant="ghost" onClick={() => openMemory({ scope, ownerId })}>{t('workspace.viewMemory')}</Button>
    </div>
  )
}
