/*
 * Draws what stands below a group message: its plan, the progress of the tasks it led to, the
 * members it asked for help, and suggestions to start with. Assignments come through a context
 * that the conversation fills, and are looked up by message id. The link supplies openTasks and
 * fill; without them lines are plain text and suggestions are left out.
 */
import { createContext, type ReactNode, use } from 'react'

import type { Message } from '#contract/chat/message.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { StarterCards } from '../../chat/StarterCards.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { StatusDot } from '../../kit/StatusDot.tsx'
import { useT } from '../../kit/texts.ts'
import { useMessageScene } from '../../messages/scene.ts'
import { useGroupLink } from '../link.ts'
import { PlanMessages } from '../plans/PlanMessages.tsx'
import styles from './GroupFooter.module.css'
import { quickStarts } from './quickStarts.ts'
import type { Assignments, Collaboration } from './useAssignments.ts'

/**
 * Empty maps by default, so a footer outside a conversation finds no tasks and no helpers.
 */
export const AssignmentsContext = createContext<Assignments>({ batches: new Map(), collaborations: new Map() })

/**
 * The satisfies clause makes a new collaboration status fail to compile until it has a dot and a
 * text here.
 */
const states = {
  queued: { dot: 'queued', text: 'group.taskState.waiting' },
  running: { dot: 'running', text: 'group.taskState.running' },
  done: { dot: 'done', text: 'group.taskState.done' },
  error: { dot: 'failed', text: 'group.taskError' },
  aborted: { dot: 'stopped', text: 'group.taskState.paused' },
} as const satisfies Record<Collaboration['status'], { dot: string; text: TextKey }>

/** Below a message of a group: what came of it among the members, and what it suggests. */
export function GroupFooter({ message }: { message: Message }) {
  const t = useT()
  const { members } = useMessageScene()
  const { openTasks, fill } = useGroupLink()
  const { batches, collaborations } = use(AssignmentsContext)
  // With 2 of 3 tasks done the line bears the plan icon, with 3 of 3 the check.
  const batch = batches.get(message.id)
  // A helper whose threadId is null has no thread to open, so its line is no button.
  const helpers = collaborations.get(message.id) ?? []
  const starts = fill ? quickStarts(message) : []
  const plan = <PlanMessages message={message} />
  // With nothing to add, the plan goes out without the footer's box around it.
  if (!batch && helpers.length === 0 && starts.length === 0) return plan
  return (
    <div className={styles['footer']}>
      {plan}
      {batch && (
        <Line onOpen={openTasks && (() => openTasks())}>
          <Icon name={batch.done >= batch.count ? 'check' : 'plan'} size={14} />
          {t('group.assignmentBatch', { count: batch.count, done: batch.done })}
        </Line>
      )}
      {helpers.map(({ runId, targetBotId, status, threadId }) => (
        <Line key={runId} onOpen={openTasks && threadId !== null ? () => openTasks(threadId) : undefined}>
          <StatusDot state={states[status].dot} />
          {t('group.collaborationThread', { target: members?.get(targetBotId)?.name ?? t('group.member') })} · {t(states[status].text)}
        </Line>
      ))}
      {fill && starts.length > 0 && <StarterCards items={starts} onPick={fill} />}
    </div>
  )
}

/** Leads to the task that it tells of, where that can be shown. */
const Line = ({ onOpen, children }: { onOpen: (() => void) | undefined; children: ReactNode }) =>
  onOpen ? <button type="button" className={styles['line']} onClick={onOpen}>{children}</button> : <p className={styles['line']}>{children}</p>
