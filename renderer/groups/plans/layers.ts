import type { GroupPlanStep } from '#contract/groups/plan.ts'

type Step = Pick<GroupPlanStep, 'id' | 'dependsOn'>

/** The steps in the order in which they can begin; those of one layer work at the same time. */
export function layers<Planned extends Step>(steps: readonly Planned[]): Planned[][] {
  const byId = new Map(steps.map((step) => [step.id, step]))
  const depths = new Map<string, number>()
  const depthOf = ({ id, dependsOn }: Step): number => {
    const known = depths.get(id)
    if (known !== undefined) return known
    // Whoever comes back here goes round in a circle.
    depths.set(id, 0)
    const before = dependsOn.flatMap((needed) => byId.get(needed) ?? [])
    const depth = before.length === 0 ? 0 : 1 + Math.max(...before.map(depthOf))
    depths.set(id, depth)
    return depth
  }
  const grouped = Map.groupBy(steps, depthOf)
  return [...grouped].sort(([one], [other]) => one - other).map(([, layer]) => layer)
}
