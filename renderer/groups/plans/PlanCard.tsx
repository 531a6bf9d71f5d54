/*
 * Shows one proposed plan and sends the person's answer to it. The card prop carries the proposal
 * and its status, usePlanProgress adds how far the run is, and state() turns both into the chip's
 * tone and text. Steps are listed in any status, while PlanRun appears once there is progress that
 * belongs to this very plan. Decision sends the answers but keeps no copy of the resulting status,
 * so its buttons change when a card with another status comes in.
 */
import { type ReactNode, useState } from 'react'

import type { GroupPlanCard, GroupPlanStartFailure } from '#contract/groups/planCard.ts'
import type { GroupPlanDecision } from '#contract/groups/planMethods.ts'
import type { GroupPlanProgress } from '#contract/groups/planProgress.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import frame from '../../approvals/ApprovalCard.module.css'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useWorkspace } from '../../base/workspace.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { Chip, type ChipProps } from '../../kit/Chip.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { TextArea } from '../../kit/TextArea.tsx'
import { useT } from '../../kit/texts.ts'
import { useKeptFocus } from '../../kit/useKeptFocus.ts'
import { formatUsd } from '../../wording/amounts.ts'
import { useGroupLink } from '../link.ts'
import styles from './PlanCard.module.css'
import { PlanRun } from './PlanRun.tsx'
import { PlanSteps, useStepTitles } from './PlanSteps.tsx'
import { Relaxations } from './Relaxations.tsx'
import { isLive, isStoppedByUser, usePlanProgress } from './usePlanProgress.ts'

/**
 * Milliseconds, the timeout of both calls that resolve a plan.
 */
const DECIDE_MS = 35_000
/**
 * Characters that the text area for wanted changes accepts.
 */
const MAX_CHANGES = 2000

export interface PlanCardProps {
  /**
   * Names the proposal in the calls that resolve it. It is also the key of Decision, so a card for
   * another message starts with an empty draft.
   */
  messageId: string
  card: GroupPlanCard
  /** In the inbox, whose cards have a frame and a title of their own. */
  inbox?: boolean
  /** More that can be done with it. */
  children?: ReactNode
}

/** A plan that a group's coordinator proposed: the person decides about it, and sees how far it is. */
export function PlanCard({ messageId, card, inbox = false, children }: PlanCardProps) {
  const t = useT()
  const box = useKeptFocus<HTMLElement>()
  const { data, failed, again } = usePlanProgress(card)
  // A group that the workspace doesn't hold counts as not paused.
  const isPaused = useWorkspace(({ groups }) => groups.find(({ id }) => id === card.groupId)?.paused ?? false)
  // Cards may lack the last two fields. The defaults make that the same as none, so the tests on
  // count and length below need no further check.
  const { plan, status, startFailure, delivery, disposition, droppedDependencies = 0, relaxations = [] } = card
  const titleOf = useStepTitles(plan.steps)
  // The one that took its place has a card of its own, which tells how far that is.
  const isReplaced = data !== undefined && data.workflowRunId !== card.id
  // Progress with another run id is that of the plan which took over. With card.id 'a' and
  // workflowRunId 'b', the chip says replaced, and neither the steps nor PlanRun get b's progress.
  // While nothing has been read yet, the card does not count as replaced.
  const progress = isReplaced ? undefined : data
  // The plan has not begun and was not sent back for changes. The estimate and the notes on
  // dropped dependencies and relative paths are shown just in this phase.
  const isOpen = status === 'pending' || status === 'ready' || status === 'starting'
  const { tone, text } = isReplaced ? ({ tone: 'neutral', text: 'group.plan.replaced' } as const) : state(card, progress, isPaused)
  // The data attribute gets undefined instead of false because React would write false out as
  // text, and a selector for the bare attribute would then match every card.
  return (
    <section {...box} aria-label={`${t('group.plan.title')} ${plan.name}`} className={frame['frame']} data-inbox={inbox || undefined}>
      <header className={styles['header']}>
        {!inbox && <Icon name="plan" size={16} />}
        <h3>{plan.name}</h3>
        <Chip tone={tone}>{t(text)}</Chip>
      </header>
      {startFailure && <StartFailure failure={startFailure} />}
      {isOpen && <p className={styles['note']}>{t('group.plan.steps', { count: plan.steps.length })} · {t('group.plan.estimate', { cost: formatUsd(plan.estimatedCostUsd) })}</p>}
      {disposition && <p className={styles['note']}>{t('group.plan.dispositionReason', { reason: disposition.reason })}</p>}
      {relaxations.length > 0 && <Relaxations relaxations={relaxations} titleOf={titleOf} />}
      <PlanSteps card={card} progress={progress} />
      {isOpen && droppedDependencies > 0 && <p className={styles['note']}>{t('group.plan.droppedDeps', { count: droppedDependencies })}</p>}
      {isOpen && delivery && delivery.rewrites.length > 0 && <p className={styles['note']}>{t('group.plan.pathsRelative')}</p>}
      {progress && <PlanRun card={card} progress={progress} titleOf={titleOf} again={again} />}
      {failed && (
        <p role="alert" className={styles['error']}>
          {t('group.plan.progressFailed')} <Button variant="ghost" onClick={again}>{t('common.retry')}</Button>
        </p>
      )}
      <Decision key={messageId} messageId={messageId} card={card}>{children}</Decision>
    </section>
  )
}

type State = { tone: NonNullable<ChipProps['tone']>; text: TextKey }

/**
 * The order of the tests matters: the first that fits decides.
 */
function state({ status }: GroupPlanCard, progress: GroupPlanProgress | undefined, isPaused: boolean): State {
  // Without progress the status speaks alone. A started plan whose progress is not there yet is
  // teal, one that awaits an answer (pending, ready) is warn, and the others are neutral.
  if (status !== 'started' || !progress) return { tone: status === 'started' ? 'teal' : status === 'pending' || status === 'ready' ? 'warn' : 'neutral', text: `group.plan.status.${status}` }
  // An open choice outranks the pause, since the person still has to answer it. A paused run with
  // a choice falls through to the next line and shows as waiting.
  if (isLive(progress) && isPaused && !progress.choice) return { tone: 'neutral', text: 'group.plan.step.paused' }
  if (isLive(progress)) return progress.choice || progress.status === 'waiting' ? { tone: 'warn', text: 'group.plan.run.waiting' } : { tone: 'teal', text: 'group.plan.run.running' }
  if (progress.status === 'passed') return { tone: 'ok', text: 'group.plan.run.passed' }
  // Left over are runs that are neither live nor passed. Cancelled needs both the status and a
  // stop by the user; with one of the two missing, the text is the general one for stopped.
  return { tone: 'neutral', text: isStoppedByUser(progress) && progress.status === 'cancelled' ? 'group.plan.run.cancelled' : 'group.plan.run.stopped' }
}

function StartFailure({ failure: { code, input } }: { failure: GroupPlanStartFailure }) {
  const t = useT()
  // A failed input goes before the code, because the second paragraph then says what was expected
  // and found. Codes not named here get the text about conditions. If nothing was found, the
  // joined list is empty and the words for no inputs take its place.
  const reason: TextKey =
    input ? 'group.plan.startFailure.inputs'
    : code === 'group_plan_start_cancelled' ? 'group.plan.startFailure.cancelled'
    : code === 'group_plan_method_unavailable' ? 'group.plan.startFailure.method' : 'group.plan.startFailure.conditions'
  return (
    <div role="alert" className={styles['warning']}>
      <p>{t(reason)}</p>
      {input && <p>{t('group.plan.inputFailure', { name: input.name, expected: input.expected, found: input.found.join(' · ') || t('group.plan.noInputs') })}</p>}
    </div>
  )
}

/** The answer to the proposal: begin, or make it another way. */
function Decision({ messageId, card: { groupId, status, relaxations = [] }, children }: Pick<PlanCardProps, 'messageId' | 'card' | 'children'>) {
  const t = useT()
  const { peer } = useRpc()
  const { sendChanges } = useGroupLink()
  const { busy, error, run } = useAction()
  // Cancel only hides the text area. The draft in changes stays, so opening it again brings the
  // text back.
  const [isChanging, setChanging] = useState(false)
  const [changes, setChanges] = useState('')
  // Starting is left out on purpose of the buttons below: in that status the sole action is to
  // check on the start.
  const isProposed = status === 'pending' || status === 'ready'
  // The button picks the decision: one or more relaxations make it 'start_relaxed' with a label
  // that says so, none make it 'start'.
  const decide = (decision: GroupPlanDecision): Promise<unknown> =>
    run((signal) => requirePeer(peer).call('groups.plan.resolve', { groupId, messageId, decision }, { signal, timeoutMs: DECIDE_MS }), () => 'group.plan.failed')
  // Works in two steps, first taking the proposal back, then sending the text. A plan already in
  // status modify skips the first, so a retry after a failed second step sends only the text once
  // the card shows that status.
  const send = async (): Promise<void> => {
    const sent = await run(async () => {
      // The plan must not be started any more while another one is being made.
      if (isProposed) await requirePeer(peer).call('groups.plan.resolve', { groupId, messageId, decision: 'modify' }, { timeoutMs: DECIDE_MS })
      if (!(await sendChanges?.(changes.trim()))) throw new Error('Not sent')
      return true
    }, () => 'group.plan.failed')
    // After a failure the draft and the open text area stay for another try. Throwing above is
    // what makes a refused or unavailable sendChanges count as one.
    if (!sent) return
    setChanges('')
    setChanging(false)
  }
  // In status modify the text area is open without being asked for; a proposal needs a click
  // first. Without sendChanges there is nowhere to send the text, so it is not offered at all.
  const writes = sendChanges !== undefined && (status === 'modify' || (isProposed && isChanging))
  // Text area and button row exclude each other. The caller's children stand in the row for a
  // proposal or a plan in status modify, but not while it is starting.
  return (
    <>
      {writes && (
        <div className={styles['question']}>
          <TextArea
            label={t('group.plan.modify')}
            description={t('group.plan.modifyHint')}
            rows={2}
            maxLength={MAX_CHANGES}
            autoFocus={isChanging}
            disabled={busy}
            value={changes}
            onChange={({ target }) => setChanges(target.value)}
          />
          <div className={styles['actions']}>
            <Button loading={busy} disabled={!peer || changes.trim() === ''} onClick={() => void send()}>{t('group.plan.sendChanges')}</Button>
            {isProposed && <Button variant="secondary" disabled={busy} onClick={() => setChanging(false)}>{t('common.cancel')}</Button>}
          </div>
        </div>
      )}
      {!writes && (isProposed || status === 'starting' || (children && status === 'modify')) && (
        <div className={styles['actions']}>
          {status === 'starting' ? (
            <Button loading={busy} disabled={!peer} onClick={() => void decide('check')}>{t('group.plan.checkStart')}</Button>
          ) : isProposed && (
            <Button loading={busy} disabled={!peer} onClick={() => void decide(relaxations.length > 0 ? 'start_relaxed' : 'start')}>
              {t(relaxations.length > 0 ? 'group.plan.startRelaxed' : 'group.plan.start')}
            </Button>
          )}
          {isProposed && sendChanges && <Button variant="secondary" disabled={!peer || busy} onClick={() => setChanging(true)}>{t('group.plan.modify')}</Button>}
          {status !== 'starting' && children}
        </div>
      )}
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </>
  )
}
