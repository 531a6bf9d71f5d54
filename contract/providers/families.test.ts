/*
 * Checks that a regional id leads to its family's plan, while an id like moonshotai has a family
 * but no plan.
 */
import { expect, it } from 'vitest'

import { providerPlan } from './families.ts'

it.each([
  ['qwen-token-plan-cn', { name: 'Qwen Coding Plan', alternative: 'Qwen API' }],
  ['xiaomi-token-plan-sgp', { name: 'Xiaomi Token Plan' }],
  ['kimi-coding', { name: 'Kimi For Coding' }],
  ['moonshotai', undefined],
  ['openai', undefined],
])('the keys of %s belong to the plan %j', (id, plan) => {
  expect(providerPlan(id)).toEqual(plan)
})
