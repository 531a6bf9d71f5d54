/*
 * Names plan steps in Chinese and English: untitled ones, repairs and repeated checks.
 */
import type { Section } from '../section.ts'

export const section = {
  'group.plan.step.untitled': ['未命名的步骤', 'Untitled step'],
  'group.plan.repair.fix': ['修复发现的问题', 'Fix what was found'],
  'group.plan.repair.recheck': ['重新检查', 'Check again'],
} as const satisfies Section
