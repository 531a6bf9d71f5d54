/*
 * Reads from a message of the person's role whether it stands for a routine that was created or
 * updated, and draws that as one line with the next time it runs.
 */
import type { Message } from '#contract/chat/message.ts'
import { recordedFact } from '#contract/chat/usage.ts'
import * as z from 'zod'

import { messageDateTime } from '../common/timeLabels.ts'
import { useTexts } from '../kit/texts.ts'
import styles from './notices/notices.module.css'

/**
 * Each field falls back on its own: an unknown kind becomes "created", a name or time of the wrong
 * type becomes undefined. One bad field therefore doesn't lose the notice.
 */
const NoticeSchema = z.object({
  kind: z.enum(['created', 'updated']).catch('created'),
  name: z.string().optional().catch(undefined),
  at: z.string().optional().catch(undefined),
})
type RoutineNotice = z.infer<typeof NoticeSchema>

/** A message that stands for a routine which a Bot made or changed here. */
export const routineNoticeOf = (message: Message): RoutineNotice | undefined =>
  message.role === 'user' ? NoticeSchema.safeParse(recordedFact(message, 'routineNotice')).data : undefined

export function RoutineNoticeLine({ notice: { kind, name, at = '' } }: { notice: RoutineNotice }) {
  const { t, language } = useTexts()
  const label = t(`routines.notice.${kind}`, { name: name || t('routineProposal.untitled') })
  // If no valid date comes out, the line ends after the label.
  const next = new Date(at)
  return (
    <p role="note" className={styles['line']}>
      {Number.isNaN(next.getTime()) ? label : `${label} · ${t('routines.next')} ${messageDateTime(next, language)}`}
    </p>
  )
}
