/*
 * Shows a line with who something came from, in which conversation and how long ago, and a button
 * to open that conversation if there is one. The Bot is looked up in the workspace, and what the
 * origin itself recorded fills in where it is not found.
 */
import { useState } from 'react'

import type { InboxOrigin } from '#contract/inbox/origin.ts'

import { useWorkspace } from '../base/workspace.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { Button } from '../kit/Button.tsx'
import { useTexts } from '../kit/texts.ts'
import { inboxAge } from './inboxAge.ts'
import styles from './Origin.module.css'
import { useOpenOrigin } from './useOpenOrigin.ts'

export interface OriginProps {
  origin: InboxOrigin | undefined
  /** Since when it is there. */
  at: string
  /** What has no origin was written by the person, and not by the application. */
  isOwn?: boolean
  note?: string | undefined
}

/** Where something comes from, and the way there. */
export function Origin({ origin, at, isOwn = false, note }: OriginProps) {
  const { language, t } = useTexts()
  const bot = useWorkspace(({ bots }) => bots.find(({ id }) => id === origin?.botId))
  const { busy, error, open } = useOpenOrigin(origin)
  // Taken once, so the age shown doesn't move on with later renders.
  const [now] = useState(Date.now)
  const isPersons = isOwn && !origin?.botId
  // The Bot's present name goes before the recorded one; only without either does a general text
  // stand here. A group's name is put in front below, as in "Garden · Ada".
  const name = bot?.name ?? origin?.botName ?? t(isPersons ? 'workspace.inboxYours' : 'workspace.inboxSystem')
  const place = isPersons ? 'workspace.inboxAddedByYou' : 'workspace.inboxNoConversation'
  return (
    <footer className={styles['origin']}>
      {bot && <BotAvatar bot={bot} size={20} label="" />}
      <p>
        <strong>{[origin?.groupName, name].filter(Boolean).join(' · ')}</strong>
        <span>{origin?.conversationId ? origin.conversationTitle || t('workspace.inboxUntitled') : t(place)}</span>
        <time dateTime={at}>{inboxAge(at, language, t('workspace.inboxJustNow'), now)}</time>
        {note && <em>{note}</em>}
      </p>
      {origin?.conversationId && <Button variant="ghost" loading={busy} onClick={open}>{t('workspace.inboxOpenChat')}</Button>}
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </footer>
  )
}
