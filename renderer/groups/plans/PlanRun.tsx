/*
 * Shows how far a run is, what it cost and why it failed, and sends the person's decisions about
 * it. A stop or an answer goes out under the run's id, and the progress is read again afterwards,
 * so what is shown follows from the reading and not from the reply. A live run offers either its
 * open choice or the stop button, never both at once. Local state covers just the stop
 * confirmation and the note after asking for a new plan.
 */
import { useState } from 'react'

import type { GroupPlanCard } from '#contract/groups/planCard.ts'
import type { GroupPlanAnswer } from '#contract/groups/planMethods.ts'
import type { GroupPlanProgress } from '#contract/groups/planProgress.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { formatUsd } from '../../wording/amounts.ts'
import { useGroupLink } from '../link.ts'
import { MoreBudget } from '../MoreBudget.tsx'
import styles from './PlanCard.module.css'
import { isLive, isStoppedByUser } from './usePlanProgress.ts'

export interface PlanRunProps {
  card: GroupPlanCard
  progress: GroupPlanProgress
  titleOf: (stepId: string) => string
  /** Reads the progress again. */
  again: () => void
}

/**
 * Milliseconds, for stopping as well as for answering a choice.
 */
const LIMIT_MS = 15_000

/**
 * Partial on purpose of the lookup: a reason without an entry, or no reason at all, falls back to
 * 'group.plan.stop.other'. A new reason needs a line here to get words of its own.
 */
const endings: Readonly<Partial<Record<string, TextKey>>> = {
  cost: 'group.plan.stop.cost',
  budget_exhausted: 'group.plan.stop.budget',
  model_requests: 'group.plan.stop.requests',
  active_seconds: 'group.plan.stop.time',
  round_limit: 'group.plan.stop.rounds',
  no_progress: 'group.plan.stop.progress',
  replan_limit: 'group.plan.stop.replans',
}

/** How far a started plan is and what it has cost, with what the person can decide about it as a whole. */
export function PlanRun({ card: { groupId }, progress, titleOf, again }: PlanRunProps) {
  const t = useT()
  const { peer } = useRpc()
  const { fill } = useGroupLink()
  const { busy, error, run } = useAction()
  const [isStopping, setStopping] = useState(false)
  // Set only after the answer 'new_plan': 'filled' when the goal was handed to fill, 'done' when
  // there was no goal or no fill. The note for it waits until the run is no longer live.
  const [ended, setEnded] = useState<'filled' | 'done'>()
  const { workflowRunId, choice, passed, total, stoppedReason, steps } = progress
  const live = isLive(progress)
  // One step that ran out of money speaks for all: more of it lets the whole plan go on.
  const outOfMoney = stoppedReason === 'cost' ? steps.find(({ status, executionRunId }) => status === 'blocked' && executionRunId)?.executionRunId : undefined

  // Runs from the confirmation section, which is what the confirmed flag in the request stands on.
  // A failed call leaves that section open for another try.
  const stop = async (): Promise<void> => {
    const request = { groupId, workflowRunId, confirmed: true } as const
    const stopped = await run((signal) => requirePeer(peer).call('groups.plan.stop', request, { signal, timeoutMs: LIMIT_MS }), () => 'group.plan.progressFailed')
    if (stopped) setStopping(false)
    // Read again after a failure too, since the run may have moved on in the meantime.
    again()
  }
  // Here the click on an answer is the confirmation itself. Even 'stop' goes straight out from the
  // choice, without the extra question that the stop button asks.
  const choose = async (answer: GroupPlanAnswer): Promise<void> => {
    const request = { groupId, workflowRunId, choice: answer, confirmed: true } as const
    const chosen = await run((signal) => requirePeer(peer).call('groups.plan.choose', request, { signal, timeoutMs: LIMIT_MS }), () => 'group.plan.choice.failed')
    // Stands before the early return so that it follows every answer, failed ones included.
    again()
    if (!chosen || answer !== 'new_plan') return
    // It is the person's to change and to send.
    if (chosen.newPlanGoal && fill) fill(chosen.newPlanGoal)
    setEnded(chosen.newPlanGoal && fill ? 'filled' : 'done')
  }
  // A progress element needs a max above zero, so a total of 0 becomes 0 of 1, an empty bar. In
  // the stop confirmation the focus goes to Cancel, so that a hasty Enter doesn't stop the plan. A
  // choice of kind 'replan_limit' offers to continue or to make a new plan; the other kind offers
  // to accept or to stop.
  return (
    <>
      <div className={styles['run']}>
        <progress aria-label={t('group.plan.title')} value={passed} max={Math.max(total, 1)} />
        <p role="status">{[t('group.plan.progress', { done: passed, total }), ...spending(progress, t)].join(' · ')}</p>
      </div>
      {progress.status === 'failed' && !isStoppedByUser(progress) && (
        <p className={styles['note']} data-urgent>{t('group.plan.run.ended', { reason: t(endings[stoppedReason ?? ''] ?? 'group.plan.stop.other') })}</p>
      )}
      {outOfMoney && <MoreBudget runId={outOfMoney} again={again} />}
      {live && choice && (
        <section aria-label={t('group.plan.choice.title')} className={styles['question']}>
          <p>{choice.kind === 'replan_limit' ? t('group.plan.choice.replanLimit') : t('group.plan.choice.fixSkipped', { steps: choice.stepIds.map(titleOf).join(' · ') })}</p>
          {choice.kind === 'replan_limit' && choice.stepIds.length > 0 && (
            <p className={styles['note']}>{t('group.plan.choice.replanLimitVerdicts', { steps: choice.stepIds.map(titleOf).join(' · ') })}</p>
          )}
          <div className={styles['actions']}>
            {choice.kind === 'replan_limit' ? (
              <>
                <Button disabled={!peer || busy} onClick={() => void choose('continue')}>{t('group.plan.choice.continue')}</Button>
                <Button variant="secondary" disabled={!peer || busy} onClick={() => void choose('new_plan')}>{t('group.plan.choice.newPlan')}</Button>
              </>
            ) : (
              <>
                <Button disabled={!peer || busy} onClick={() => void choose('accept')}>{t('group.plan.choice.accept')}</Button>
                <Button variant="secondary" disabled={!peer || busy} onClick={() => void choose('stop')}>{t('group.plan.stop')}</Button>
              </>
            )}
          </div>
        </section>
      )}
      {live && !choice && (isStopping ? (
        <section aria-label={t('group.plan.stop')} className={styles['question']}>
          <p>{t('group.plan.stopConfirm')}</p>
          <div className={styles['actions']}>
            <Button danger loading={busy} disabled={!peer} onClick={() => void stop()}>{t('group.plan.stopAction')}</Button>
            <Button variant="secondary" autoFocus disabled={busy} onClick={() => setStopping(false)}>{t('common.cancel')}</Button>
          </div>
        </section>
      ) : (
        <div className={styles['actions']}>
          <Button variant="secondary" disabled={!peer} onClick={() => setStopping(true)}>{t('group.plan.stop')}</Button>
        </div>
      ))}
      {!live && ended && <p role="status" className={styles['note']}>{t(ended === 'filled' ? 'group.plan.choice.newPlanFilled' : 'group.plan.choice.newPlanDone')}</p>}
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </>
  )
}

/**
 * A cost of null means unknown, which is not the same as 0. With cost 1, budget 5 and 2 pending
 * requests there are two parts, spent of budget and the pending count. With budget null the first
 * part names the cost alone. With cost null there is just the text for unknown, and pending
 * requests go unmentioned.
 */
function spending({ costUsd, budgetUsd, pendingCostRequests: count = 0 }: GroupPlanProgress, t: Translator): string[] {
  const cost = costUsd === null ? '' : formatUsd(costUsd)
  return [
    costUsd === null ? t('group.plan.costUnknown') : budgetUsd === null ? t('group.plan.spent', { cost }) : t('group.plan.spentOf', { cost, budget: formatUsd(budgetUsd) }),
    ...(costUsd !== null && count > 0 ? [t('group.plan.costPending', { count })] : []),
  ]
}
