/*
 * Shows a button below an unfinished reply that opens `ModelRecoveryDialog` for its run. The error
 * code decides only how the button is worded and styled.
 */
import { useState } from 'react'

import type { Message } from '#contract/chat/message.ts'
import type { AgentErrorCode } from '#contract/runs/errorCode.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { useMessageScene } from '../scene.ts'
import styles from './ModelRecovery.module.css'
import { ModelRecoveryDialog } from './ModelRecoveryDialog.tsx'

/**
 * `undefined` belongs to the element type so that a missing code can be looked up without a check
 * first.
 */
const OF_THE_MODEL: ReadonlySet<AgentErrorCode | undefined> = new Set([
  'auth_failed', 'quota_exhausted', 'billing', 'provider_rejected', 'chatgpt_plan_not_eligible',
])

/** Lets a Bot go on with a reply that didn't come to its end, perhaps with another model. */
export function ModelRecovery({ message, code }: { message: Message; code?: AgentErrorCode | undefined }) {
  const t = useT()
  const { bot, groupId } = useMessageScene()
  const [isOpen, setOpen] = useState(false)
  // Group conversations, image Bots, Bots of the kind 'agent' and messages without a run get no
  // button.
  if (!bot || groupId || bot.category === 'image' || bot.kind === 'agent' || message.runId === null) return null
  const label: TextKey = code === 'output_limit' ? 'chat.adjustModel' : OF_THE_MODEL.has(code) ? 'chat.changeModel' : 'recovery.title'
  // The dialog is mounted only while open, so each opening starts with a fresh choice and a fresh
  // check of the run.
  return (
    <>
      <Button variant={code ? 'secondary' : 'ghost'} className={code ? undefined : styles['link']} onClick={() => setOpen(true)}>{t(label)}</Button>
      {isOpen && <ModelRecoveryDialog conversationId={message.conversationId} runId={message.runId} bot={bot} close={() => setOpen(false)} />}
    </>
  )
}
