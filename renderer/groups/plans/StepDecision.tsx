/*
 * Asks the person about a workflow step that is blocked or needs a judgement, and sends the chosen
 * action. The decision prop says what is wrong and which answers fit: accept if a confirmation is
 * required, and retry, skip or reassign unless steps are up for a final review. The card settles
 * into a single line as soon as either the prop says resolved or an answer sent from here has
 * succeeded.
 */
import { useState } from 'react'

import { type GroupWorkflowDecision, type WorkflowBlockReason, WorkflowBlockReasonSchema } from '#contract/groups/workflow.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import frame from '../../approvals/ApprovalCard.module.css'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useWorkspace } from '../../base/workspace.ts'
import { failureReasonKey } from '../../common/failureText.ts'
import { useAction } from '../../common/useAction.ts'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { Button } from '../../kit/Button.tsx'
import { AppSelect } from '../../kit/combobox/AppSelect.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { useKeptFocus } from '../../kit/useKeptFocus.ts'
import styles from './PlanCard.module.css'

/**
 * Milliseconds, the timeout for sending an answer.
 */
const LIMIT_MS = 30_000

/**
 * The full Record makes the type checker ask for a text here when the contract gains a block
 * reason.
 */
const reasons: Readonly<Record<WorkflowBlockReason, TextKey>> = {
  delivery_failed: 'group.workflow.deliveryHelp',
  delivery_unavailable: 'group.workflow.folderHelp',
  merge_conflict: 'group.workflow.mergeHelp',
  context_full: 'group.workflow.blockedHelp',
  user_stopped: 'group.workflow.stoppedHelp',
  approval: 'group.workflow.approvalHelp',
  needs_user: 'group.workflow.needsUserHelp',
  unknown_member: 'group.workflow.memberHelp',
}

/**
 * Taken from the contract, so the actions sent from here and the resolutions that come back are
 * the same set.
 */
type Resolution = NonNullable<GroupWorkflowDecision['resolution']>

export interface StepDecisionProps {
  decision: GroupWorkflowDecision
  /** In the inbox, whose cards have a frame of their own. */
  inbox?: boolean
}

/** A step that can't go on by itself, or work that only the person can judge. */
export function StepDecision({ decision, inbox = false }: StepDecisionProps) {
  const t = useT()
  const { peer } = useRpc()
  const box = useKeptFocus<HTMLElement>()
  const { busy, error, run } = useAction()
  // The answer given in this view. It settles the card without waiting for a decision prop that
  // says resolved. The name is found only when an owner was picked.
  const [resolved, setResolved] = useState<{ action: Resolution; name?: string | undefined }>()
  const { groupId, workflowRunId, stepId, title, ownerBotId, attempt, state, confirmationRequired, reviewSteps, reasonCode, resolution, reassignedTo, note, reading } = decision
  const group = useWorkspace(({ groups }) => groups.find(({ id }) => id === groupId))
  // Who could take the step over: members of the group, without its present owner and without
  // archived bots. If the group is not in the workspace nobody qualifies, and the select is left
  // out.
  const others = useWorkspace(({ bots }) => bots.filter(({ id, archivedAt }) => id !== ownerBotId && !archivedAt && group?.members.some(({ botId }) => botId === id)))
  // What the decision itself records goes before what was chosen here.
  const action = resolution ?? resolved?.action

  // Must stay below the hooks above, since React needs the same hooks in the same order on each
  // render. The name comes from the decision, then from the local pick, then from the general word
  // for a member. Without a known action the line just says that it was resolved.
  if (state === 'resolved' || resolved) {
    const name = reassignedTo ?? resolved?.name ?? t('group.member')
    return (
      <section {...box} role="status" className={frame['frame']} data-settled data-inbox={inbox || undefined}>
        <p className={styles['note']}>{action ? t(`group.workflow.resolved.${action}`, { title, name }) : t('group.workflow.decisionResolved', { title })}</p>
      </section>
    )
  }
  const resolve = async (chosen: Resolution, owner?: string): Promise<void> => {
    // Spreading false adds nothing, so ownerBotId is absent, not undefined, unless an owner was
    // picked.
    const request = { groupId, workflowRunId, stepId, action: chosen, confirmed: true, ...(owner !== undefined && { ownerBotId: owner }) } as const
    const done = await run((signal) => requirePeer(peer).call('groups.workflow.resolve', request, { signal, timeoutMs: LIMIT_MS }), () => 'group.workflow.decisionError')
    // After a failure nothing is set, so the card keeps its buttons and shows the error.
    if (done) setResolved({ action: chosen, name: others.find(({ id }) => id === owner)?.name })
  }
  // A full context has its own help, which names what was being read, and its own label for retry.
  // A required confirmation goes first and switches both off.
  const isFull = reasonCode === 'context_full' && !confirmationRequired
  const disabled = !peer || busy
  // The attempt counts from zero: 0 shows nothing, 1 shows as 2. The help text is picked in order:
  // full context, final review, confirmation, then the reason code. Repeated checks of a reviewed
  // step are merged, because the text of a check is its key as well.
  return (
    <section {...box} aria-label={title} className={frame['frame']} data-inbox={inbox || undefined}>
      <header className={styles['header']}>
        {!inbox && <Icon name="hand" size={16} />}
        <h3>{title}</h3>
        {!reviewSteps && attempt > 0 && <span className={styles['note']}>{t('group.workflow.attempt', { count: attempt + 1 })}</span>}
      </header>
      <p>
        {isFull ? t('group.workflow.contextFullHelp', { files: reading || t('group.workflow.contextFullFiles') })
          : t(reviewSteps ? 'group.workflow.finalReviewHelp' : confirmationRequired ? 'group.workflow.confirmationHelp' : reasonText(reasonCode))}
      </p>
      {note && <p className={styles['said']}>{note}</p>}
      {reviewSteps && (
        <ul className={styles['review']}>
          {reviewSteps.map(({ stepId: reviewed, title: name, checks }) => (
            <li key={reviewed}>
              <strong>{name}</strong>
              {[...new Set(checks)].map((check) => <p key={check}>{check}</p>)}
            </li>
          ))}
        </ul>
      )}
      <div className={styles['actions']}>
        {confirmationRequired && <Button loading={busy} disabled={!peer} onClick={() => void resolve('accept')}>{t('group.workflow.accept')}</Button>}
        {!reviewSteps && (
          <>
            <Button variant={confirmationRequired ? 'secondary' : 'primary'} disabled={disabled} onClick={() => void resolve('retry')}>
              {t(isFull ? 'group.workflow.retryNarrower' : 'group.workflow.retry')}
            </Button>
            <Button variant="secondary" disabled={disabled} onClick={() => void resolve('skip')}>{t('group.workflow.skip')}</Button>
            {others.length > 0 && (
              <AppSelect
                label={t('group.workflow.reassign')}
                hideLabel
                value=""
                disabled={disabled}
                options={others.map((bot) => ({ value: bot.id, label: bot.name, leading: <BotAvatar bot={bot} size={24} label="" /> }))}
                change={(botId) => void resolve('reassign', botId)}
              />
            )}
          </>
        )}
      </div>
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </section>
  )
}

/** Codes of runs that failed have their texts already. */
function reasonText(code = ''): TextKey {
  // Tried in order: a known block reason, then a code that failureReasonKey knows, then the
  // general text for a blocked step. A decision without a code takes the same path.
  const reason = WorkflowBlockReasonSchema.safeParse(code).data
  return reason ? reasons[reason] : failureReasonKey(code) ?? 'group.workflow.blockedHelp'
}
