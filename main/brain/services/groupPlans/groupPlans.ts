/*
 * Takes a group's plan from a proposal to a running workflow. `propose` stores a card in a
 * message, `resolve` applies the person's decision to that card, and a start turns it into a
 * workflow with the same id. From then on `progress`, `stop` and `choose` work on the workflow
 * instead of the card. A card that is "started" stays so, and one at "modify" can't be started any
 * more. Changes to a stored card go through `#update`, which also tells the pages.
 */
import { isDeepStrictEqual } from 'node:util'

import type { GroupPlanAnswer, GroupPlanDecision } from '#contract/groups/planMethods.ts'
import type { GroupPlanCard, GroupPlanStartFailure } from '#contract/groups/planCard.ts'
import { GroupExecutionPlanSchema } from '#contract/groups/executionPlan.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { StoredPlan } from '#store/plans/groupPlansRepo.ts'
import type { GroupWorkflow, WorkflowStep } from '#store/plans/groupWorkflowsRepo.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { groupPlans as words } from '../../words/groupPlans.ts'
import { services as executionOf } from '../execution/index.ts'
import { announceGroup } from '../groups/announceGroup.ts'
import { tellMessage } from '../groups/taskNews.ts'
import { cardOf, executionOf as executionPlanOf, type ProposedPlan } from './card.ts'
import { relaxationsOf } from './relaxations.ts'
import { acceptFindings, definitionOf, isLive, newStep } from './steps.ts'
import { Workflows } from './workflows.ts'

/** So many plans may be proposed for one request before the coordinator has to do without. */
const MAX_ATTEMPTS = 5
/**
 * Counted in string length; a longer goal is cut off when it is handed on for a new plan.
 */
const MAX_GOAL = 8000

/** The plans of groups: proposed by the coordinator, decided by the person, carried out by the members. */
export class GroupPlans {
  readonly #brain: Brain
  readonly workflows: Workflows

  constructor(brain: Brain) {
    this.#brain = brain
    this.workflows = new Workflows(brain)
  }

  /** Shows a plan to the person. What is wrong with it is thrown in words for the model. */
  propose(run: RunContext, proposal: ProposedPlan): GroupPlanCard {
    const { store } = this.#brain
    // A run without a cause gets an empty one here, so it has no group and ends in the same
    // refusal as a member's run or one that works on a task.
    const { bot, topicId, group: part, cause: { groupId, taskId, cycleId: given, userMessageId } = {} } = run.request
    const group = groupId ? store.groups.get(groupId) : undefined
    if (!group || !part?.isCoordinator || taskId) throw new Error(words.onlyCoordinator)
    const cycleId = given ?? store.groupCycles.begin(group.id)
    // Whoever answers the person may always propose one.
    if (!userMessageId && store.groupPlans.attempts(group.id, cycleId, bot.id) >= MAX_ATTEMPTS) throw new Error(words.tooMany)
    // Only a live plan of the same topic is replaced; one in another topic goes on untouched.
    const replaced = store.groupWorkflows.live(group.id).findLast((workflow) => workflow.topicId === topicId)
    // A replacing plan stays on the budget of the old one, so what has been spent still counts.
    // Otherwise a new plan could be used to start again from zero.
    const budgetRootRunId = replaced?.budgetRootRunId ?? executionOf(this.#brain).budgets.open(run)
    const card = cardOf(proposal, {
      groupId: group.id, originRunId: run.id, cycleId, budgetRootRunId, folder: workplaceOf(this.#brain, run.request).primary,
      members: group.members.flatMap(({ botId }) => store.bots.get(botId) ?? []),
      budgetUsd: store.budgets.get(budgetRootRunId)?.limits.costUsd ?? null,
      ...(replaced && { replacesWorkflowRunId: replaced.id }),
    })
    const relaxations = replaced ? relaxationsOf(replaced.contract.steps ?? [], card.plan.steps) : []
    // An empty list is left out altogether, because `resolve` asks only whether `relaxations` is
    // there, and an empty array would block a plain start too.
    const shown = relaxations.length > 0 ? { ...card, relaxations } : card
    const message = store.groupPlans.create(topicId, bot.id, shown)
    tellMessage(this.#brain, group.id, message)
    this.#tell({ message, card: shown })
    return shown
  }

  /** The plan that counts in the group's current topic. */
  current(groupId: string): StoredPlan | undefined {
    const { store } = this.#brain
    const topicId = store.groups.get(groupId)?.conversationId
    const cycleId = store.groupCycles.get(groupId)?.cycleId
    return topicId && cycleId ? store.groupPlans.forCycle(topicId, cycleId) : undefined
  }

  /** What the person decides about a plan that waits for them. */
  async resolve(groupId: string, messageId: string, decision: GroupPlanDecision): Promise<GroupPlanCard> {
    const { store } = this.#brain
    const plan = store.groupPlans.get(messageId)
    // Covers a message without a plan as well, as undefined never equals the group's id.
    if (plan?.card.groupId !== groupId) throw new RpcError(RpcErrorCodes.invalidParams, 'group_plan_missing')
    const { card, message } = plan
    // A decision that comes twice, or too late, gets the started card back and changes nothing.
    if (card.status === 'started') return card
    if (decision === 'modify') {
      if (card.status === 'starting') return refuse('group_plan_starting')
      const botId = message.botId ?? store.groups.get(groupId)?.coordinatorBotId ?? ''
      store.audit.append({ botId, runId: card.originRunId, kind: 'execution.todo.changed', detail: { actor: 'user', reasonCode: 'modify', target: card.id } })
      // It is the coordinator's again.
      for (const reply of store.messages.clearPlanCheckpoint(card.originRunId, card.id)) tellMessage(this.#brain, groupId, reply)
      return this.#update(plan, { ...card, status: 'modify' })
    }
    if (card.status === 'modify') return refuse('group_plan_changing')
    // Of several plans in one cycle only the one that counts may start, so an older card that is
    // still on screen can't.
    if (store.groupPlans.forCycle(message.conversationId, card.cycleId)?.message.id !== messageId) return refuse('group_plan_superseded')
    // Looser checks need the decision "start_relaxed", so that the person agrees to them
    // knowingly.
    if (decision === 'start' && card.relaxations) return refuse('group_plan_relaxed')
    return this.#start(plan)
  }

  progress(groupId: string, workflowRunId: string): GroupWorkflow {
    // The latest plan may be one that has replaced the given one, so the id in the result can
    // differ from `workflowRunId`.
    const workflow = this.#brain.store.groupWorkflows.latest(workflowRunId)
    if (workflow?.groupId !== groupId) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_group_plan')
    return workflow
  }

  async stop(groupId: string, workflowRunId: string): Promise<GroupWorkflow> {
    // Takes the id from the result, so a stop that names a replaced plan ends the one that runs
    // now.
    const { id } = this.progress(groupId, workflowRunId)
    // When `end` gives nothing back, the plan is read as it stands.
    return (await this.workflows.end(id, 'failed', 'user_stopped')) ?? this.progress(groupId, id)
  }

  /** Answers what a plan asks that can't mend itself any further. With a new plan comes what the person had asked for. */
  async choose(groupId: string, workflowRunId: string, answer: GroupPlanAnswer): Promise<{ workflow: GroupWorkflow; newPlanGoal?: string }> {
    const { id, status, progress: { hold }, goal, name } = this.progress(groupId, workflowRunId)
    // What may be answered depends on the question. At the limit of repairs, "accept" is refused;
    // for any other hold, "continue" is.
    const offered = hold?.kind === 'replan_limit' ? ['continue', 'new_plan'] : ['accept', 'stop']
    if (!hold || !isLive({ status }) || !offered.includes(answer)) return refuse('group_plan_choice_unavailable')
    if (answer === 'stop') return { workflow: await this.stop(groupId, id) }
    if (answer === 'new_plan') {
      await this.workflows.end(id, 'failed', 'replan_limit')
      return { workflow: this.progress(groupId, id), newPlanGoal: (goal ?? name).slice(0, MAX_GOAL) }
    }
    // Accepting changes the workflow through `acceptFindings`, while "continue" leaves the steps
    // alone and only sets `takesFindings`.
    await this.workflows.change(id, (workflow) => (answer === 'accept' ? acceptFindings(workflow) : { ...workflow, takesFindings: true }))
    return { workflow: this.progress(groupId, id) }
  }

  async #start(plan: StoredPlan): Promise<GroupPlanCard> {
    const { store } = this.#brain
    // An earlier failure is dropped first, so it doesn't cling to a start that succeeds.
    const { card: { startFailure: _, ...card } } = plan
    const failure = this.#obstacle(card)
    // Back to "ready", so the person can try again once the obstacle is gone.
    if (failure) return this.#update(plan, { ...card, status: 'ready', startFailure: failure })
    const replaced = card.replacesWorkflowRunId === undefined ? undefined : store.groupWorkflows.get(card.replacesWorkflowRunId)
    if (replaced && isLive(replaced)) {
      // Whatever comes in between, the person can ask how the start has gone.
      this.#update(plan, { ...card, status: 'starting', confirmedByUser: true })
      // Ending is asynchronous and so has to come before the transaction, whose callback is
      // synchronous. If the start breaks off here, the card stays at "starting", and another start
      // decision skips this part once the old plan is no longer live.
      await this.workflows.end(replaced.id, 'cancelled', null)
    }
    return store.database.transaction(() => {
      // Read again, as another call may have started the same plan during the wait above. Without
      // this, one card could start two workflows.
      const current = store.groupPlans.get(plan.message.id)?.card
      if (current?.status === 'started') return current
      // The person may have asked for something else before they decided.
      store.groupCycles.returnTo(card.groupId, card.cycleId)
      // The replaced plan is read afresh too, since ending it has changed it. The workflow and the
      // card's status are stored together or not at all.
      this.workflows.start(this.#workflowOf(plan, replaced && store.groupWorkflows.get(replaced.id)))
      return this.#update(plan, { ...card, status: 'started', confirmedByUser: true })
    })
  }

  /** Why the plan can't begin. */
  #obstacle({ owners, groupId }: GroupPlanCard): GroupPlanStartFailure | undefined {
    const group = this.#brain.store.groups.get(groupId)
    const members = new Set(group?.members.map(({ botId }) => botId))
    return group && !group.archivedAt && owners.every(({ botId }) => members.has(botId)) ? undefined : words.memberLeft
  }

  #workflowOf({ card, message }: StoredPlan, replaced: GroupWorkflow | undefined): GroupWorkflow {
    const { store } = this.#brain
    const { id, groupId, cycleId, budgetRootRunId, originRunId, owners, plan } = card
    const asked = store.runs.get(originRunId)?.userMessageId
    const execution = GroupExecutionPlanSchema.parse(executionPlanOf(card))
    const findDone = replaced && doneBefore(replaced, execution)
    // A step that counts as done keeps its whole record, with its owner and verdict. The others
    // begin anew.
    const steps = plan.steps.map((step): WorkflowStep =>
      findDone?.(step.id) ?? newStep(step.id, owners.find(({ stepId }) => stepId === step.id)?.botId ?? '', step.maxFixRounds))
    return {
      ...execution, id, groupId, cycleId, budgetRootRunId, steps, topicId: message.conversationId, status: 'running', finishedAt: null,
      coordinatorBotId: message.botId ?? store.groups.get(groupId)?.coordinatorBotId ?? '', sourceMessageId: asked ?? null,
      goal: (asked ? store.messages.get(asked)?.content : undefined) ?? replaced?.goal ?? null, progress: { stoppedReason: null },
    }
  }

  #update({ message }: StoredPlan, card: GroupPlanCard): GroupPlanCard {
    const { store } = this.#brain
    store.groupPlans.update(message.id, card)
    // Told only after the commit, so nobody hears of a change that is rolled back. The row is read
    // again to send what is really stored, with its `updatedAt`.
    store.database.afterCommit(() => {
      const changed = store.groupPlans.get(message.id)
      if (changed) this.#tell(changed)
    })
    return card
  }

  #tell({ message: { id: messageId, conversationId, updatedAt }, card }: StoredPlan): void {
    this.#brain.emit('groups.plan.changed', { groupId: card.groupId, conversationId, messageId, card, updatedAt })
    announceGroup(this.#brain, card.groupId)
  }
}

/**
 * What is done already and asked for again in the same words stays done, as long as that holds for all that it builds on.
 * Each step is looked at once, as many may build on the same ones.
 */
function doneBefore(replaced: GroupWorkflow, plan: Pick<GroupWorkflow, 'contract'>): (stepId: string) => WorkflowStep | undefined {
  // If `b` builds on `a` and the words of `a` have changed, `b` is done again too, even with its
  // own words the same. Dependencies must not form a circle, since a step is entered here only
  // after those it builds on.
  const known = new Map<string, WorkflowStep | undefined>()
  return function find(stepId) {
    // Asks with `has`, because undefined is also an answer that has been worked out.
    if (known.has(stepId)) return known.get(stepId)
    // A step may have passed with a failing verdict still on it; that one isn't taken over.
    const before = replaced.steps.find((step) => step.stepId === stepId && step.status === 'passed' && step.verdict?.verdict !== 'fail')
    const wanted = definitionOf(plan, stepId)
    const isSame = before && isDeepStrictEqual(definitionOf(replaced, stepId), wanted) && wanted.dependsOn.every((id) => find(id))
    known.set(stepId, isSame ? before : undefined)
    return known.get(stepId)
  }
}

/**
 * Returns `never`, so callers can write `return refuse(...)` whatever their own result type is.
 */
function refuse(reason: string): never {
  throw new RpcError(RpcErrorCodes.busy, reason)
}
