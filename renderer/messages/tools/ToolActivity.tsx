/*
 * Lays out the tool steps and approval requests of one message. `toolSteps` merges what is stored
 * with the live activity, and the result is split into steps that ask, steps at work and the rest,
 * which folds under a summary button. Requests without a step of their own are split in the same
 * way, into pending and settled. Which rows are open is kept here by tool call id, so a row stays
 * open when its step moves from one group to another.
 */
import { type ReactNode, useMemo, useState } from 'react'

import type { Message } from '#contract/chat/message.ts'

import { classes } from '../../kit/classes.ts'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { useKeptFocus } from '../../kit/useKeptFocus.ts'
import { toolGroupSummary } from '../../wording/toolSteps.ts'
import { useStepNotices } from '../notices/stepNotices.ts'
import type { MessageActivity } from '../shownMessage.ts'
import { Request, StepApproval } from './StepApproval.tsx'
import styles from './ToolActivity.module.css'
import { ToolCallRow } from './ToolCallRow.tsx'
import { isRequest, type ToolStep, toolSteps } from './toolSteps.ts'

export interface ToolActivityProps {
  message: Message & { runId: string }
  botId: string
  activity?: MessageActivity | undefined
  /** The step that somebody was led to. */
  focusToolCallId?: string | undefined
  /** The conversation shows what the Bot asks for by itself. */
  inlineApprovals?: boolean | undefined
  /** Says only what was done, without how many steps it took. */
  slim?: boolean | undefined
}

/** What a Bot did for a message: what is done folds into one line, and what goes on or waits for the person stays in sight. */
export function ToolActivity({ message, botId, activity, focusToolCallId, inlineApprovals = false, slim = false }: ToolActivityProps) {
  const t = useT()
  const { steps, unmatched } = useMemo(
    () => toolSteps(message.id, message.tools ?? [], activity?.tools ?? [], activity?.approvals ?? []),
    [message.id, message.tools, activity],
  )
  const blocks = useStepNotices(message.runId)
  const frame = useKeptFocus<HTMLDivElement>()
  // This is about the fold as a whole; `opened` below is about the single rows. A row opened by
  // the person stays in sight while the fold is closed.
  const [isOpen, setOpen] = useState(false)
  const [opened, setOpened] = useState<ReadonlySet<string>>(new Set())
  const isStreaming = message.status === 'streaming'
  // The approval's status decides before the tool's: a step with a pending approval stands here
  // even if its tool is running, and so appears in one group only.
  const asked = steps.filter(({ approval }) => approval?.status === 'pending')
  const others = steps.filter(({ approval }) => approval?.status !== 'pending')
  // A step that was left at `running` in a message that no longer streams counts as folded, so it
  // isn't shown as being at work.
  const isAtWork = ({ tool: { status } }: ToolStep): boolean => isStreaming && (status === 'pending' || status === 'running')
  const current = others.filter(isAtWork)
  // Take five steps of a streaming message: one with a pending approval, one running and three
  // done. Then `asked` has 1, `current` has 1 and `folded` has 3.
  const folded = others.filter((step) => !isAtWork(step))
  // With inline approvals the conversation shows the requests, so they are dropped here lest they
  // appear twice.
  const loose = inlineApprovals ? [] : unmatched
  const settled = loose.filter(({ status }) => status !== 'pending')
  // Looks only at what the fold can hide. Steps that ask or are at work, and pending requests, are
  // in sight whether it is open or not.
  const isFocused =
    focusToolCallId !== undefined &&
    (folded.some(({ tool }) => tool.toolCallId === focusToolCallId) || settled.some(({ toolCallId }) => toolCallId === focusToolCallId))
  if (isFocused && !isOpen) setOpen(true)
  // Has to stay below the hooks, since React needs the same hooks in the same order at each
  // render.
  if (steps.length === 0 && loose.length === 0) return null

  // Builds a new set each time, because React compares state by identity and would skip the render
  // if the known set were changed in place.
  const toggle = (id: string, open: boolean): void =>
    setOpened((known) => (open ? new Set([...known, id]) : new Set([...known].filter((other) => other !== id))))
  // One builder for the three groups, with the tool call id as key and as the name of the row's
  // open state. `place` carries only what differs by group: forced open for steps that ask,
  // executing for those at work.
  const row = (step: ToolStep, place: { isForcedOpen?: boolean; isExecuting?: boolean } = {}): ReactNode => {
    const { toolCallId } = step.tool
    return (
      <ToolCallRow
        key={toolCallId}
        {...place}
        step={step}
        runId={message.runId}
        botId={botId}
        notices={blocks.get(toolCallId)}
        isOpen={opened.has(toolCallId)}
        isFocused={toolCallId === focusToolCallId}
        onOpenChange={(open) => toggle(toolCallId, open)}
      >
        {!inlineApprovals && <StepApproval step={step} botId={botId} />}
      </ToolCallRow>
    )
  }
  const summary = toolGroupSummary(folded.map(({ tool, approval }) => ({ ...tool, approval })), t, settled, slim)
  return (
    <div {...frame} className={styles['activity']}>
      {(folded.length > 0 || settled.length > 0) && (
        <button type="button" aria-expanded={isOpen} className={styles['fold']} onClick={() => setOpen(!isOpen)}>
          <Icon name="chevronRight" size={14} className={styles['chevron']} />
          <span>{isStreaming && !slim ? `${t('tool.fold.completed')} · ${summary}` : summary}</span>
        </button>
      )}
      {isOpen ? (
        <div className={classes(styles['steps'], styles['history'])}>
          {folded.map((step) => row(step))}
          {settled.map((request) => <Request key={request.id} request={request} />)}
        </div>
      ) : (
        <Steps>{folded.filter(isPinned(opened, blocks)).map((step) => row(step))}</Steps>
      )}
      <Steps>
        {asked.map((step) =>
          // Its card names the step already.
          step.approval && isRequest(step.approval) && !inlineApprovals ? (
            <Request key={step.approval.id} request={step.approval} />
          ) : (
            row(step, { isForcedOpen: true })
          ),
        )}
        {loose.filter(({ status }) => status === 'pending').map((request) => <Request key={request.id} request={request} />)}
        {current.map((step) => row(step, { isExecuting: true }))}
      </Steps>
    </div>
  )
}

/** A step that the person is looking at, or has to do something about, stays when the others fold. */
const isPinned = (opened: ReadonlySet<string>, blocks: ReadonlyMap<string, unknown>) => ({ tool: { toolCallId, denialReason, settingsAction } }: ToolStep): boolean =>
  opened.has(toolCallId) || blocks.has(toolCallId) || settingsAction !== undefined || denialReason === 'external_agent_explicit_always_required'

const Steps = ({ children }: { children: ReactNode }) => <div className={styles['steps']}>{children}</div>
