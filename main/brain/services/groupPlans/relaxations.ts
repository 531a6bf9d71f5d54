/*
 * Pairs the steps of two plans by id and lists where the later one asks for less, or for something
 * else, in its outputs and checks. Each list is walked from the earlier side, so an output or
 * check that is only in the later plan yields no record. The two comparing functions know nothing
 * of the step; its id and title are put onto their results at the end. One output or check can
 * yield several records.
 */
import type { GroupPlanStep } from '#contract/groups/plan.ts'
import type { PlanRelaxation } from '#contract/groups/relaxation.ts'
import type { ContractStep } from '#contract/skills/contract.ts'
import type { Acceptance, Deliverable } from '#contract/skills/delivery.ts'

type Detail = NonNullable<PlanRelaxation['detail']>
type Found = Pick<PlanRelaxation, 'targetId' | 'kind' | 'check'> & { readonly detail: Detail }

const MAX_REMOVED = 20

/** Where a new plan asks less of its steps than the one that it replaces. A step that is gone altogether is no step that asks for less. */
export function relaxationsOf(before: readonly ContractStep[], after: readonly GroupPlanStep[]): PlanRelaxation[] {
  return after.flatMap((step) => {
    const earlier = before.find(({ id }) => id === step.id)
    // A step without an earlier counterpart has nothing to fall short of and yields no records.
    const found = earlier ? [...weakerOutputs(earlier.deliverables, step.deliverables), ...weakerChecks(earlier.acceptance, step.acceptance)] : []
    return found.map((relaxation) => ({ stepId: step.id, stepTitle: step.title, ...relaxation }))
  })
}

const weakerOutputs = (before: readonly Deliverable[], after: readonly Deliverable[]): Found[] =>
  before.flatMap((file): Found[] => {
    // The id goes first, so a file that moved is still paired and told as a changed path. The path
    // catches a file that got a new id, which by itself is no relaxation.
    const kept = after.find(({ id }) => id === file.id) ?? after.find(({ path }) => path === file.path)
    const found = (detail: Detail): Found => ({ targetId: file.id, kind: 'output', detail })
    if (!kept) return [found({ change: 'output_removed', path: file.path })]
    const removed = lacking(file.sections, kept.sections)
    return [
      ...(kept.path === file.path ? [] : [found({ change: 'output_path', before: file.path, after: kept.path })]),
      ...(kept.kind === file.kind ? [] : [found({ change: 'output_kind', before: file.kind, after: kept.kind })]),
      ...(removed.length > 0 ? [found({ change: 'sections', removed })] : []),
    ]
  })

const weakerChecks = (before: readonly Acceptance[], after: readonly Acceptance[]): Found[] =>
  before.flatMap((item): Found[] => {
    const kept = after.find(({ id }) => id === item.id) ?? after.find(({ check, deliverable }) => check === item.check && deliverable === item.deliverable)
    const found = (detail: Detail): Found[] => [{ targetId: item.id, kind: 'check', check: item.check, detail }]
    if (!kept) return found({ change: 'check_removed', check: item.check })
    // Another type of check ends the comparison here, as columns and minimum are compared only
    // between checks of the same type.
    if (kept.check !== item.check) return found(kept.check === 'manual' ? { change: 'manual' } : { change: 'check_changed', before: item.check, after: kept.check })
    const removed = lacking(item.columns, kept.columns)
    // A minimum left out counts as 1: going from 3 to none is told as 3 to 1, while going from
    // none to 1 is no change.
    const [least = 1, newLeast = 1] = [item.min, kept.min]
    return [
      ...(kept.deliverable === item.deliverable ? [] : found({ change: 'target', before: item.deliverable, after: kept.deliverable })),
      ...(newLeast < least ? found({ change: 'minimum', before: least, after: newLeast }) : []),
      ...(removed.length > 0 ? found({ change: 'columns', removed }) : []),
    ]
  })

/**
 * A list left out counts as empty, so dropping it names all earlier entries, up to the cap. Order
 * and added names make no difference.
 */
const lacking = (before: readonly string[] = [], after: readonly string[] = []): string[] => before.filter((name) => !after.includes(name)).slice(0, MAX_REMOVED)
