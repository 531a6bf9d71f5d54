/*
 * Lists the steps of a plan, each a row that opens to its task, files and checks. Rows are put
 * together from three sources matched by step id: the plan's steps, the owners on the card and the
 * progress of the run. The steps come in layers, and a layer of several is framed as work that
 * runs in parallel. The title lookup made here is shared with the plan card, which uses it for
 * texts outside the list.
 */
import type { ReactNode } from 'react'

import type { GroupPlanStep } from '#contract/groups/plan.ts'
import type { GroupPlanCard } from '#contract/groups/planCard.ts'
import type { GroupPlanProgress, GroupPlanStepProgress } from '#contract/groups/planProgress.ts'

import { useWorkspace } from '../../base/workspace.ts'
import { useChangesLink } from '../../changes/source/link.ts'
import { localizedPlanStepTitle } from '../../common/groupPlanText.ts'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { Button } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { StatusDot } from '../../kit/StatusDot.tsx'
import { useTexts } from '../../kit/texts.ts'
import { Markdown } from '../../markdown/Markdown.tsx'
import { layers } from './layers.ts'
import styles from './PlanCard.module.css'
import { stepDot, stepStateText } from './stepState.ts'
import { isStoppedByUser } from './usePlanProgress.ts'

export interface PlanStepsProps {
  card: GroupPlanCard
  /**
   * Undefined when there is no progress to show for this plan. Rows then name the files to come
   * instead of a state, and have no status dot.
   */
  progress: GroupPlanProgress | undefined
}

/** Who does what, in the order in which it can be done. Each step opens to what it is about. */
export function PlanSteps({ card: { plan, owners }, progress }: PlanStepsProps) {
  const { t } = useTexts()
  const titleOf = useStepTitles(plan.steps)
  // Holds for the run as a whole, so each row gets the same value and words its state and dot
  // accordingly.
  const isHalted = progress !== undefined && isStoppedByUser(progress)
  // Either lookup may find nothing. PlanStep takes undefined for both the owner and the progress.
  const rowOf = (step: GroupPlanStep): ReactNode => (
    <PlanStep
      key={step.id}
      step={step}
      ownerId={owners.find(({ stepId }) => stepId === step.id)?.botId}
      progress={progress?.steps.find(({ stepId }) => stepId === step.id)}
      isHalted={isHalted}
      titleOf={titleOf}
    />
  )
  // A layer with one step gives a plain row. A layer of three gives a single list item with the
  // parallel label and a nested list of three rows, keyed by the first step's id.
  return (
    <ol className={styles['steps']}>
      {layers(plan.steps).map((layer) =>
        layer.length === 1 ? layer.map(rowOf) : (
          <li key={layer[0]?.id} className={styles['together']}>
            <p>{t('group.plan.parallel')}</p>
            <ul>{layer.map(rowOf)}</ul>
          </li>
        ),
      )}
    </ol>
  )
}

/**
 * Gives back a new function on each render, so it doesn't suit a dependency list as it is. For an
 * id that is not among the steps, localizedPlanStepTitle gets undefined as the title.
 */
export function useStepTitles(steps: readonly GroupPlanStep[]): (stepId: string) => string {
  const { language } = useTexts()
  return (id) => localizedPlanStepTitle(steps.find((step) => step.id === id)?.title, language)
}

interface PlanStepProps {
  step: GroupPlanStep
  ownerId: string | undefined
  progress: GroupPlanStepProgress | undefined
  isHalted: boolean
  titleOf: (stepId: string) => string
}

function PlanStep({ step, ownerId, progress, isHalted, titleOf }: PlanStepProps) {
  const { t } = useTexts()
  // No owner id, or one that the workspace doesn't know, leaves this undefined. The row then shows
  // the general word for a member.
  const owner = useWorkspace(({ bots }) => bots.find(({ id }) => id === ownerId))
  const { id, task, dependsOn, deliverables, acceptance } = step
  const name = owner?.name ?? t('group.member')
  const title = titleOf(id)
  // Paths also serve as keys in the list of outputs, so they should differ within a step.
  const files = deliverables.map(({ path }) => path)
  // Before the run, a step of Writer with two files reads 'Writer · a.md · b.md'. With progress it
  // is the state and then the name, and the files are found only in the opened part. A check
  // without a text of its own is described by its kind.
  return (
    <li>
      <details className={styles['step']}>
        <summary>
          <BotAvatar bot={owner} unknown size={28} label="" />
          <span className={styles['what']}>
            <strong title={title}>{title}</strong>
            <span>{(progress ? [stepStateText(progress, isHalted, titleOf, t), name] : [name, ...files]).join(' · ')}</span>
          </span>
          {progress && <StatusDot state={stepDot(progress, isHalted)} />}
          <Icon name="chevronRight" size={14} />
        </summary>
        <div className={styles['more']}>
          <Markdown text={task} />
          {progress && <StepOutcome progress={progress} />}
          <dl>
            {dependsOn.length > 0 && <div><dt>{t('group.plan.after')}</dt><dd>{dependsOn.map(titleOf).join(' · ')}</dd></div>}
            <div><dt>{t('group.plan.outputs')}</dt>{files.map((path) => <dd key={path}><code>{path}</code></dd>)}</div>
            <div>
              <dt>{t('group.plan.checks')}</dt>
              {acceptance.map(({ id: checkId, check, text }) => <dd key={checkId}>{text || t(`group.plan.check.${check}`)}</dd>)}
            </div>
          </dl>
        </div>
      </details>
    </li>
  )
}

/** What a review found, and how the step's files came together with those of others. */
function StepOutcome({ progress: { verdict, workspace, conflictFiles = [], executionRunId } }: { progress: GroupPlanStepProgress }) {
  const { t } = useTexts()
  const openChanges = useChangesLink()
  // The button for changes needs three things: a workspace other than 'shared', a run to look at
  // and a link that can open it. Of the files in conflict the first five are named, so with seven
  // the last two are not.
  return (
    <>
      {verdict && verdict.failures.length > 0 && <ul className={styles['failures']}>{verdict.failures.map((failure) => <li key={failure}>{failure}</li>)}</ul>}
      {workspace && (
        <p className={styles['note']} data-urgent={workspace === 'conflict' || undefined}>
          {t(`group.plan.workspace.${workspace}`)}
          {workspace !== 'shared' && executionRunId && openChanges && (
            <Button variant="ghost" onClick={() => openChanges({ scope: 'turn', runId: executionRunId })}>{t('group.plan.workspace.changes')}</Button>
          )}
        </p>
      )}
      {conflictFiles.length > 0 && <p className={styles['note']}>{t('group.plan.workspace.files', { files: conflictFiles.slice(0, 5).join(', ') })}</p>}
    </>
  )
}
