import { isDeepStrictEqual } from 'node:util'

import * as z from 'zod'

import { recordedFact } from '#contract/chat/usage.ts'
import type { GroupWorkflowResolve } from '#contract/groups/planMethods.ts'
import type { GroupTask } from '#contract/groups/task.ts'
import type { DeliveryItem } from '#contract/receipts/delivery.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { AgentErrorCodeSchema } from '#contract/runs/errorCode.ts'
import type { Run as RunRecord } from '#contract/runs/run.ts'
import type { ContractStep } from '#contract/skills/contract.ts'
import { sleep } from '#platform/base/wait.ts'
import { openOffice } from '#platform/office/office.ts'
import { InvalidArgumentError } from '#store/base/errors.ts'
import type { GroupWorkflow, WorkflowStep } from '#store/plans/groupWorkflowsRepo.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import { runs } from '../../engine/runs.ts'
import { WorkQueue } from '../../engine/workQueue.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { announceGroup } from '../groups/announceGroup.ts'
import { services as groupsOf } from '../groups/index.ts'
import { beginAttempt, closeTask, failedItems } from './attempts.ts'
import { mergeCopy, placeBesideOthers } from './copies.ts'
import { askAboutStep, askAboutWhole, type Block, pendingDecision, recordDecision } from './decisions.ts'
import { checkDelivery } from './delivery/checkDelivery.ts'
import { reportEnd } from './reportEnd.ts'
import { answerFindings, authorsOf, definitionOf, isComplete, isLive, personalChecks, skipStep, startableSteps, withNewAttempt, withStep } from './steps.ts'

/** How long a finished copy waits while somebody works in the folder that it belongs to. */
const MERGE_RETRY_MS = 500

type Change = (workflow: GroupWorkflow) => GroupWorkflow | Promise<GroupWorkflow>

/** How the budget's words for its limits are told of a plan. */
const STOP_REASONS: Readonly<Record<string, string>> = {
  cost: 'cost', model_requests: 'model_requests', active_time: 'active_seconds', repeated_operation: 'no_progress',
}

/**
 * Carries out the plans of groups. What is stored says how far each has come: whenever something has ended, and at the
 * start, the steps are compared with their runs, so nothing is lost with the process and nothing begins twice.
 */
export class Workflows {
  readonly #brain: Brain
  /** One change of a plan at a time. */
  readonly #turns = new WorkQueue()
  readonly #office = openOffice()
  /** Plans that are looked at again in a moment. */
  readonly #waiting = new Set<string>()

  constructor(brain: Brain) {
    this.#brain = brain
    const { store, stopping } = brain
    const planOf = (runId: string): string | undefined => {
      const taskId = store.runs.get(runId)?.taskId
      return taskId ? store.groupHandoffs.get(taskId)?.spec.workflowStep?.workflowRunId : undefined
    }
    runs(brain).onStarted(({ id }) => {
      const plan = planOf(id)
      const isRetried = plan !== undefined && store.groupWorkflows.get(plan)?.steps.some(({ status, taskId }) => status === 'blocked' && taskId === store.runs.get(id)?.taskId)
      if (isRetried) this.#look(plan)
    })
    runs(brain).onEnded(({ run }) => {
      const plan = planOf(run.id)
      if (plan !== undefined && !stopping.aborted) this.#look(plan)
    })
    groupsOf(brain).pauses.onChanged(({ groupId }) => {
      for (const { id } of store.groupWorkflows.live(groupId)) this.#look(id)
    })
    brain.onStop(async () => {
      await this.#turns.settled()
      await this.#office[Symbol.asyncDispose]()
    })
    for (const { id } of store.groupWorkflows.live()) this.#look(id)
  }

  /** Begins with the first steps as soon as the transaction has committed that stores what the plan was made of. */
  start(workflow: GroupWorkflow): void {
    this.#save(workflow)
    this.#brain.store.database.afterCommit(() => this.#look(workflow.id))
  }

  /** Changes a plan in its turn, and lets begin what can begin then. One that has ended stays as it is. */
  change(id: string, change: Change): Promise<GroupWorkflow | undefined> {
    return this.#inTurn(id, async (workflow) => (isLive(workflow) ? this.#goOn(await this.#prepare(await change(workflow))) : workflow))
  }

  /** Ends a plan. What its steps have left behind stays. */
  end(id: string, status: 'failed' | 'cancelled', reason: string | null): Promise<GroupWorkflow | undefined> {
    return this.#inTurn(id, async (workflow) => (isLive(workflow) ? this.#end(workflow, status, reason) : workflow))
  }

  /** The person decides about a step that waits for them, or about the whole. */
  async resolve({ groupId, workflowRunId, stepId, action, ownerBotId }: Omit<GroupWorkflowResolve, 'confirmed'>): Promise<void> {
    const changed = await this.#inTurn(workflowRunId, async (workflow) => {
      const { store } = this.#brain
      const step = workflow.steps.find((known) => known.stepId === stepId)
      const isBlocked = step?.status === 'blocked'
      const messageId = isBlocked ? step.decisionMessageId : workflow.manualReviewMessageId
      const decision = pendingDecision(this.#brain, messageId)
      const isOffered = decision?.reviewSteps ? action === 'accept' : action !== 'accept' || decision?.confirmationRequired
      if (workflow.groupId !== groupId || !isLive(workflow) || !step || !messageId || decision?.stepId !== stepId || !isOffered) return refuse('group_workflow_decision_unavailable')
      const isMember = store.groups.get(workflow.groupId)?.members.some(({ botId }) => botId === ownerBotId)
      if (action === 'reassign' && (ownerBotId === undefined || !isMember)) return refuse('unknown_member')
      return store.database.transaction(() => {
        const reassignedTo = action === 'reassign' ? store.bots.get(ownerBotId ?? '')?.name : undefined
        recordDecision(this.#brain, messageId, decision, { resolution: action, ...(reassignedTo !== undefined && { reassignedTo }) })
        if (action === 'accept') return this.#pass(workflow)
        closeTask(this.#brain, step, 'cancelled')
        const decided = action === 'skip'
          ? skipStep(workflow, stepId)
          : withNewAttempt(workflow, step, { ...(action === 'reassign' && ownerBotId !== undefined && { ownerBotId }) })
        store.database.afterCommit(() => this.#look(workflow.id))
        return this.#save(decided)
      })
    })
    if (!changed) refuse('group_workflow_decision_unavailable')
  }

  /** Goes on with a plan whose money had run out, for as much more as the budget takes. Gives the run that goes on for the stopped one. */
  async raiseBudget(workflowRunId: string, runId: string): Promise<string> {
    const raised = await this.#inTurn(workflowRunId, async (workflow) => {
      const { store } = this.#brain
      const step = workflow.steps.find((known) => known.runId === runId)
      if (!step || isLive(workflow) || workflow.progress.stoppedReason !== 'cost') return refuse('budget_not_exhausted')
      return store.database.transaction(() => {
        const budget = store.budgets.raiseCost(workflow.budgetRootRunId) ?? refuse('budget_raise_unavailable')
        store.database.afterCommit(() => this.#brain.emit('execution.budget.changed', budget))
        const steps = workflow.steps.map((known) => (known.status === 'blocked' && known.decisionMessageId === null ? { ...known, status: 'ready' as const, paused: true as const } : known))
        return this.#goOn({ ...workflow, status: 'running', finishedAt: null, progress: { ...workflow.progress, stoppedReason: null }, steps })
      })
    })
    return raised?.steps.find(({ taskId }) => taskId !== null && taskId === this.#brain.store.runs.get(runId)?.taskId)?.runId ?? refuse('budget_raise_unavailable')
  }

  #inTurn(id: string, work: (workflow: GroupWorkflow) => Promise<GroupWorkflow>): Promise<GroupWorkflow | undefined> {
    const { promise, resolve, reject } = Promise.withResolvers<GroupWorkflow | undefined>()
    this.#turns.add(id, async () => {
      try {
        // What this cuts off is looked at again at the next start.
        if (this.#brain.stopping.aborted) throw new RpcError(RpcErrorCodes.closed, 'brain_stopping')
        const workflow = this.#brain.store.groupWorkflows.get(id)
        resolve(workflow && (await work(workflow)))
      } catch (error) {
        reject(error)
      }
    })
    return promise
  }

  /** Takes up whatever has ended. */
  #look(id: string): void {
    this.change(id, async (workflow) => {
      let looked = workflow
      for (const step of workflow.steps) {
        const isWorking = step.status === 'running' || (step.status === 'blocked' && this.#isRetried(step))
        if (isWorking) looked = await this.#lookAt(looked, step)
      }
      return looked
    }).catch((error: unknown) => {
      const { stopping, store } = this.#brain
      // A group that is dissolved takes its plans along.
      if (!stopping.aborted && store.groupWorkflows.get(id)) logFault(this.#brain, { module: 'groupPlans', event: 'plan_stuck', workflowRunId: id }, error)
    })
  }

  /** The task of a step, and what its member did there last. */
  #latest({ taskId }: WorkflowStep): { task?: GroupTask | undefined; run?: RunRecord | undefined } {
    const { store } = this.#brain
    const task = taskId === null ? undefined : store.groupTasks.get(taskId)
    return { task, run: task && store.runs.list({ conversationId: task.threadConversationId }, { limit: 1 })[0] }
  }

  /** The person wrote to the member, or had it try again, instead of deciding about the step. */
  #isRetried(step: WorkflowStep): boolean {
    const { task, run } = this.#latest(step)
    return task?.status === 'open' && run !== undefined && run.id !== step.runId
  }

  async #lookAt(workflow: GroupWorkflow, step: WorkflowStep): Promise<GroupWorkflow> {
    const { store } = this.#brain
    const { task, run } = this.#latest(step)
    if (!task || !run) return this.#block(workflow, step, { reasonCode: 'task_unavailable' })
    const { decisionMessageId } = step
    const decision = pendingDecision(this.#brain, decisionMessageId)
    if (decision && decisionMessageId !== null) {
      recordDecision(this.#brain, decisionMessageId, decision, { resolution: 'retry' })
      return this.#lookAt(withStep(workflow, step.stepId, { status: 'running', decisionMessageId: null, runId: run.id }), { ...step, status: 'running', decisionMessageId: null, runId: run.id })
    }
    // Its sub-tasks may still work, and wake it when they have ended.
    if (run.finishedAt === null || (run.status === 'done' && store.groupTasks.hasPendingChildren(task.id))) return workflow
    const current = { ...step, runId: run.id }
    if (run.status === 'error') return this.#failed(workflow, current, run)
    if (run.status === 'done') return this.#delivered(workflow, current, task, run)
    // Whoever archives the group stops all that its members do, too.
    return run.stopReason === 'user_stopped' && !store.groups.get(workflow.groupId)?.archivedAt
      ? this.#block(workflow, current, { reasonCode: 'user_stopped' })
      : withStep(workflow, step.stepId, { status: 'ready', paused: true, runId: run.id })
  }

  #failed(workflow: GroupWorkflow, step: WorkflowStep, { errorCode }: RunRecord): GroupWorkflow {
    if (errorCode === 'budget_exhausted') {
      const reason = this.#brain.store.budgets.get(workflow.budgetRootRunId)?.exhaustedReason ?? ''
      return this.#end(withStep(workflow, step.stepId, { status: 'blocked', runId: step.runId }), 'failed', STOP_REASONS[reason] ?? 'budget_exhausted')
    }
    return this.#block(workflow, step, { reasonCode: errorCode === 'context_too_large' ? 'context_full' : AgentErrorCodeSchema.catch('internal').parse(errorCode) })
  }

  /** The member says that it is done; the files tell whether it is. */
  async #delivered(workflow: GroupWorkflow, step: WorkflowStep, { id: taskId, threadConversationId: topicId }: GroupTask, { messageId, stopReason }: RunRecord): Promise<GroupWorkflow> {
    const { store } = this.#brain
    const began = performance.now()
    const definition = definitionOf(workflow, step.stepId)
    const items = await this.#check(step, topicId, definition)
    if (!items) return this.#block(workflow, step, { reasonCode: 'delivery_unavailable' })
    const failed = failedItems(items)
    const reply = messageId ? store.messages.get(messageId) : undefined
    const pause = reply && recordedFact(reply, 'executionPause')
    return store.database.transaction(() => {
      const isStuck = stopReason === 'approval_paused' || (pause !== undefined && failed.length > 0)
      if (isStuck) return this.#block(workflow, step, stopReason === 'approval_paused' ? { reasonCode: 'approval' } : blockOf(pause))
      const artifacts = definition.deliverables.map(({ path }) => path).filter((path) => !failed.some(({ deliverable }) => deliverable === path))
      store.groupHandoffs.setResult(taskId, { items, artifacts, durationMs: Math.round(performance.now() - began) })
      const canRepair = failed.length > 0 && step.repairs < step.maxFixRounds
      store.groupHandoffs.setState(taskId, failed.length === 0 ? 'met' : canRepair ? 'returned' : 'unmet')
      if (canRepair) {
        closeTask(this.#brain, step, 'done', reply?.content)
        return withNewAttempt(workflow, step, { repairs: step.repairs + 1, runId: step.runId })
      }
      if (failed.length > 0) return this.#block(workflow, step, { reasonCode: 'delivery_failed', note: failed.map(failureText).join('\n') })
      closeTask(this.#brain, step, 'done', reply?.content)
      const verdict = items.find((item) => item.verdict)?.verdict
      const [author] = step.reviewRounds ? authorsOf(workflow, step) : []
      return withStep(workflow, step.stepId, {
        status: 'passed', runId: step.runId, findings: undefined, ...(step.worktreeId !== undefined && { workspace: 'merging' }), ...(verdict && { verdict }),
        ...(author && verdict?.verdict === 'pass' && { verdictResolution: { kind: 'repaired', stepId: author.stepId } }),
      })
    })
  }

  /** Nothing where the files can't be looked at, since the folder is gone or on another device. */
  async #check({ ownerBotId }: WorkflowStep, topicId: string, definition: ContractStep): Promise<DeliveryItem[] | undefined> {
    try {
      return await checkDelivery(this.#office, workplaceOf(this.#brain, { bot: { id: ownerBotId }, topicId }).primary, definition)
    } catch (error) {
      logFault(this.#brain, { module: 'groupPlans', event: 'delivery_not_checked' }, error)
      return undefined
    }
  }

  #block(workflow: GroupWorkflow, step: WorkflowStep, block: Block): GroupWorkflow {
    return askAboutStep(this.#brain, withStep(workflow, step.stepId, { runId: step.runId }), step, block)
  }

  /** Brings together what was done in copies, and gives steps that will work beside others a place of their own. */
  async #prepare(changed: GroupWorkflow): Promise<GroupWorkflow> {
    let workflow = changed
    for (const step of workflow.steps.filter(({ status, workspace }) => status === 'passed' && workspace === 'merging')) {
      const workspace = await mergeCopy(this.#brain, workflow, step)
      if (workspace === 'merging') this.#lookAgain(workflow.id)
      workflow = withStep(workflow, step.stepId, { workspace, ...(workspace === 'merged' && { worktreeId: undefined }) })
      // The next attempt begins with what the others have done.
      if (workspace === 'conflict') workflow = this.#block(withStep(workflow, step.stepId, { worktreeId: undefined }), { ...step, workspace }, { reasonCode: 'merge_conflict' })
    }
    const next = this.#mayWork(workflow) ? startableSteps(answerFindings(workflow)) : []
    const isAlone = next.length + workflow.steps.filter(({ status }) => status === 'running').length < 2
    for (const { stepId, paused, worktreeId } of isAlone ? [] : next) {
      if (!paused && worktreeId === undefined) workflow = withStep(workflow, stepId, await placeBesideOthers(this.#brain, workflow))
    }
    return workflow
  }

  /** Whoever works in the group's folder now does so for a while. */
  #lookAgain(id: string): void {
    // Several copies may wait, and each look finds all of them.
    if (this.#waiting.has(id)) return
    this.#waiting.add(id)
    sleep(MERGE_RETRY_MS, this.#brain.stopping).then(() => {
      this.#waiting.delete(id)
      this.#look(id)
    }, () => {})
  }

  #mayWork({ groupId }: GroupWorkflow): boolean {
    const group = this.#brain.store.groups.get(groupId)
    return group !== undefined && !group.paused && !group.archivedAt
  }

  /** Begins all that can begin, and ends the plan when nothing is left to do. All of it is stored, or nothing. */
  #goOn(changed: GroupWorkflow): GroupWorkflow {
    if (!isLive(changed)) return changed
    const { store } = this.#brain
    return store.database.transaction(() => {
      let workflow = answerFindings(changed)
      // What the group's pause stopped waits for its end.
      for (const step of this.#mayWork(workflow) ? startableSteps(workflow) : []) {
        const hasTurn = step.workspace !== 'shared' || !workflow.steps.some(({ status, workspace }) => status === 'running' && workspace === 'shared')
        if (hasTurn) workflow = this.#begin(workflow, step)
      }
      if (isComplete(workflow) && workflow.manualReviewMessageId === undefined) {
        if (personalChecks(workflow).length === 0) return this.#pass(workflow)
        workflow = askAboutWhole(this.#brain, workflow)
      } else {
        const isWorking = workflow.steps.some(({ status, paused, workspace }) => status === 'running' || workspace === 'merging' || paused)
        workflow = { ...workflow, status: isWorking ? 'running' : 'waiting' }
      }
      return this.#save(workflow)
    })
  }

  #begin(workflow: GroupWorkflow, step: WorkflowStep): GroupWorkflow {
    try {
      return this.#brain.store.database.transaction(() => beginAttempt(this.#brain, workflow, step))
    } catch (error) {
      // The member has left, for instance, or has no model.
      if (error instanceof RpcError && error.code === RpcErrorCodes.noModel) return this.#block(workflow, step, { reasonCode: 'no_model' })
      if (error instanceof RpcError || error instanceof InvalidArgumentError) return this.#block(workflow, step, { reasonCode: 'unknown_member' })
      logFault(this.#brain, { module: 'groupPlans', event: 'step_not_begun' }, error)
      return this.#block(workflow, step, { reasonCode: 'internal' })
    }
  }

  #pass(workflow: GroupWorkflow): GroupWorkflow {
    const passed = this.#save({ ...workflow, status: 'passed', finishedAt: new Date().toISOString() })
    reportEnd(this.#brain, passed)
    return passed
  }

  #end(workflow: GroupWorkflow, status: 'failed' | 'cancelled', reason: string | null): GroupWorkflow {
    const { store } = this.#brain
    return store.database.transaction(() => {
      const working = workflow.steps.filter((step) => step.status === 'running')
      // More money lets them go on where they were.
      const steps = workflow.steps.map((step) => (working.includes(step) ? { ...step, status: 'ready' as const, paused: true as const } : step))
      if (reason !== 'cost') for (const step of workflow.steps) if (step.status === 'running' || step.status === 'blocked') closeTask(this.#brain, step, 'cancelled')
      store.database.afterCommit(() => {
        for (const { runId } of working) if (runId !== null) runs(this.#brain).find(runId)?.stop({ forNow: true })
      })
      return this.#save({ ...workflow, steps, status, finishedAt: new Date().toISOString(), progress: { ...workflow.progress, stoppedReason: reason } })
    })
  }

  #save(workflow: GroupWorkflow): GroupWorkflow {
    const { store } = this.#brain
    // A look often finds nothing new, and then no page has to either.
    if (isDeepStrictEqual(store.groupWorkflows.get(workflow.id), workflow)) return workflow
    store.groupWorkflows.save(workflow)
    store.database.afterCommit(() => announceGroup(this.#brain, workflow.groupId))
    return workflow
  }
}

const PauseSchema = z.object({ summary: z.string().optional(), observation: z.string().optional(), reads: z.string().optional() })

/** What a member said when it could not go on by itself. */
function blockOf(pause: unknown): Block {
  const { summary: note, observation, reads: reading } = PauseSchema.safeParse(pause).data ?? {}
  return observation === 'compaction_no_progress' ? { reasonCode: 'context_full', reading } : { reasonCode: 'needs_user', note }
}

const failureText = ({ deliverable, missing }: DeliveryItem): string => [deliverable, ...missing].filter(Boolean).join(' · ')

function refuse(reason: string): never {
  throw new RpcError(RpcErrorCodes.busy, reason)
}
