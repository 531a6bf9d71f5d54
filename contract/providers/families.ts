/**
 * Groups the provider ids that are regional variants of one service, and tells which ids take the
 * keys of a coding plan. An id is first looked up among the families, and the name of the family
 * found is then the key into the plans, so both tables must spell that name alike.
 */
export type ProviderRegion = 'global' | 'china' | 'individual' | 'individualChina' | 'europe' | 'singapore'

/** One service under several provider ids, each with keys and addresses of its own region. */
export interface ProviderFamily {
  readonly name: string
  readonly variants: readonly { readonly id: string; readonly region: ProviderRegion }[]
}

/**
 * An id should stand in one family only, since the lookup stops at the first that has it.
 */
export const providerFamilies: readonly ProviderFamily[] = [
  { name: 'Moonshot AI', variants: [{ id: 'moonshotai', region: 'global' }, { id: 'moonshotai-cn', region: 'china' }] },
  { name: 'MiniMax', variants: [{ id: 'minimax', region: 'global' }, { id: 'minimax-cn', region: 'china' }] },
  { name: 'Z.ai GLM Coding Plan', variants: [{ id: 'zai', region: 'global' }, { id: 'zai-coding-cn', region: 'china' }] },
  {
    name: 'Qwen Coding Plan',
    variants: [
      { id: 'qwen-token-plan', region: 'global' },
      { id: 'qwen-token-plan-cn', region: 'china' },
      { id: 'qwen-token-plan-individual', region: 'individual' },
      { id: 'qwen-token-plan-individual-cn', region: 'individualChina' },
    ],
  },
  {
    name: 'Xiaomi Token Plan',
    variants: [
      { id: 'xiaomi-token-plan-ams', region: 'europe' },
      { id: 'xiaomi-token-plan-sgp', region: 'singapore' },
      { id: 'xiaomi-token-plan-cn', region: 'china' },
    ],
  },
]

export const providerFamily = (id: string): ProviderFamily | undefined =>
  providerFamilies.find(({ variants }) => variants.some((variant) => variant.id === id))

/** A subscription for coding; its keys do not work with the vendor's ordinary API. */
export interface ProviderPlan {
  readonly name: string
  /** The ordinary API, where the vendor has one. */
  readonly alternative?: string
}

/**
 * Moonshot AI and MiniMax have no entry, so their ids yield no plan. Renaming a family in one
 * table alone would have the same effect.
 */
const familyPlans: ReadonlyMap<string, ProviderPlan> = new Map(
  [
    { name: 'Z.ai GLM Coding Plan', alternative: 'Z.ai API' },
    { name: 'Qwen Coding Plan', alternative: 'Qwen API' },
    { name: 'Xiaomi Token Plan' },
  ].map((plan) => [plan.name, plan]),
)

export function providerPlan(id: string): ProviderPlan | undefined {
  // Stands in no family, so the lookup below would miss it.
  if (id === 'kimi-coding') return { name: 'Kimi For Coding' }
  // For example, "qwen-token-plan-cn" leads to "Qwen Coding Plan" and so to the alternative "Qwen
  // API".
  return familyPlans.get(providerFamily(id)?.name ?? '')
}
