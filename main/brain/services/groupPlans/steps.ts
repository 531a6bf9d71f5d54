import type { GroupWorkflowDecision } from '#contract/groups/workflow.ts'
import type { ContractStep } from '#contract/skills/contract.ts'
import type { GroupWorkflow, WorkflowStep } from '#store/plans/groupWorkflowsRepo.ts'

/** So often what a review found is mended and looked into again before the person is asked. */
export const MAX_REPAIRS = 2

/** What a step is: who does what, with which result. */
export function definitionOf({ contract }: Pick<GroupWorkflow, 'contract'>, stepId: string): ContractStep {
  const step = contract.steps?.find(({ id }) => id === stepId)
  if (!step) throw new Error('Unknown step')
  return step
}

export function stepOf({ steps }: Pick<GroupWorkflow, 'steps'>, stepId: string): WorkflowStep {
  const step = steps.find((known) => known.stepId === stepId)
  if (!step) throw new Error('Unknown step')
  return step
}

/** The workflow with one step changed. */
export const withStep = (workflow: GroupWorkflow, stepId: string, change: Partial<WorkflowStep>): GroupWorkflow =>
  ({ ...workflow, steps: workflow.steps.map((step) => (step.stepId === stepId ? { ...step, ...change } : step)) })

export const isSettled = ({ status }: WorkflowStep): boolean => status === 'passed' || status === 'skipped'

/** Others can build on it: what was done in a copy is in the group's folder. */
const isThere = (step: WorkflowStep): boolean => isSettled(step) && step.workspace !== 'merging'

export const isLive = ({ status }: Pick<GroupWorkflow, 'status'>): boolean => status === 'running' || status === 'waiting'

/** A review found faults that nobody has dealt with. */
export const isObjecting = ({ takesFindings }: Pick<GroupWorkflow, 'takesFindings'>, { status, verdict, verdictResolution }: WorkflowStep): boolean =>
  status === 'passed' && verdict?.verdict === 'fail' && !verdictResolution && !takesFindings

/** The steps that can begin: all that they build on is there, and no review objects to it. */
export const startableSteps = (workflow: GroupWorkflow): WorkflowStep[] =>
  workflow.steps.filter(({ stepId, status }) => (status === 'waiting' || status === 'ready') && definitionOf(workflow, stepId).dependsOn.every((id) => {
    const before = stepOf(workflow, id)
    return isThere(before) && !isObjecting(workflow, before)
  }))

export const isComplete = (workflow: GroupWorkflow): boolean =>
  workflow.steps.every((step) => isThere(step) && !isObjecting(workflow, step))

/** Has the authors mend what reviews found, and the reviews look again. Or says what the person has to choose. */
export function answerFindings(workflow: GroupWorkflow): GroupWorkflow {
  const answered = workflow.steps.reduce((changed, { stepId }) => mendFindings(changed, stepOf(changed, stepId)), workflow)
  const objecting = answered.steps.filter((step) => isObjecting(answered, step))
  const skipped = objecting.filter(({ isFixSkipped }) => isFixSkipped)
  const asked = skipped.length > 0 ? skipped : objecting
  const { hold: _, ...progress } = answered.progress
  if (asked.length === 0) return { ...answered, progress }
  return { ...answered, progress: { ...progress, hold: { kind: skipped.length > 0 ? 'fix_skipped' : 'replan_limit', stepIds: asked.map(({ stepId }) => stepId) } } }
}

function mendFindings(workflow: GroupWorkflow, review: WorkflowStep): GroupWorkflow {
  const { reviewRounds = 0, isFixSkipped, verdict } = review
  const authors = authorsOf(workflow, review)
  if (!isObjecting(workflow, review) || isFixSkipped || reviewRounds >= MAX_REPAIRS || authors.length === 0) return workflow
  const mending = authors.reduce((changed, author) => withNewAttempt(changed, author, { findings: verdict?.failures ?? [] }), workflow)
  return withNewAttempt(mending, review, { reviewRounds: reviewRounds + 1 })
}

/** Those whose work a review looks at. */
export const authorsOf = (workflow: GroupWorkflow, { stepId }: WorkflowStep): WorkflowStep[] =>
  definitionOf(workflow, stepId).dependsOn.map((id) => stepOf(workflow, id)).filter(({ status }) => status === 'passed')

/** The step begins anew, as another task. */
export const withNewAttempt = (workflow: GroupWorkflow, { stepId, attempt, worktreeId }: WorkflowStep, change: Partial<WorkflowStep> = {}): GroupWorkflow =>
  withStep(workflow, stepId, { status: 'ready', attempt: attempt + 1, repairs: 0, decisionMessageId: null, workspace: worktreeId === undefined ? undefined : 'own', ...change })

/** Leaves a step out. Where it was only to mend something, its work stays as it was, and the review keeps to its findings. */
export function skipStep(workflow: GroupWorkflow, stepId: string): GroupWorkflow {
  if (!stepOf(workflow, stepId).findings) return withStep(workflow, stepId, { status: 'skipped' })
  const kept = withStep(workflow, stepId, { status: 'passed', findings: undefined })
  const reviews = kept.steps.filter((step) => {
    const { dependsOn } = definitionOf(kept, step.stepId)
    return step.verdict?.verdict === 'fail' && !isSettled(step) && dependsOn.includes(stepId) && dependsOn.every((id) => !stepOf(kept, id).findings)
  })
  return reviews.reduce((changed, review) => withStep(changed, review.stepId, { status: 'passed', isFixSkipped: true }), kept)
}

/** The person takes the work as it is, whatever reviews found. */
export const acceptFindings = (workflow: GroupWorkflow): GroupWorkflow =>
  workflow.steps.filter((step) => isObjecting(workflow, step))
    .reduce((changed, { stepId }) => withStep(changed, stepId, { verdictResolution: { kind: 'accepted', stepId } }), workflow)

type ReviewSteps = NonNullable<GroupWorkflowDecision['reviewSteps']>

/** What only the person can judge, and which work it is about. */
export const personalChecks = (workflow: GroupWorkflow): ReviewSteps =>
  workflow.steps.flatMap((step) => {
    const { title, acceptance } = definitionOf(workflow, step.stepId)
    const checks = acceptance.flatMap(({ check, text }) => (check === 'manual' && text ? [text] : []))
    if (step.status !== 'passed' || checks.length === 0 || step.taskId === null || step.runId === null) return []
    return [{ stepId: step.stepId, title, taskId: step.taskId, executionRunId: step.runId, attempt: step.attempt, checks }]
  })

export const newStep = (stepId: string, ownerBotId: string, maxFixRounds: number): WorkflowStep => ({
  stepId, ownerBotId, maxFixRounds, status: 'waiting', attempt: 0, repairs: 0, taskId: null, runId: null, decisionMessageId: null,
})
