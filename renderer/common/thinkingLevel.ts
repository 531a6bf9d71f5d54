import type { ModelInfo } from '#contract/providers/model.ts'
import { type ThinkingLevel, ThinkingLevelSchema } from '#contract/providers/modelReference.ts'

type Thinker = Pick<ModelInfo, 'reasoning' | 'thinkingLevels'>

const levels = ThinkingLevelSchema.options

/** What the person can choose from; nothing for a model that doesn't think. */
export const thinkingLevelsOf = (model: Thinker | undefined): readonly ThinkingLevel[] =>
  model?.reasoning ? (model.thinkingLevels ?? levels) : []

/** The level nearest to the wanted one that the model has; of two that are as near, the lower. */
export function resolveThinkingLevel({ reasoning, thinkingLevels = levels }: Thinker, wanted: ThinkingLevel = 'medium'): ThinkingLevel {
  if (!reasoning) return 'off'
  const distance = (level: ThinkingLevel): number => Math.abs(levels.indexOf(level) - levels.indexOf(wanted))
  const [nearest = 'off'] = levels.filter((level) => thinkingLevels.includes(level)).sort((a, b) => distance(a) - distance(b))
  return nearest
}

/** For a saved preference, where null leaves the choice to the application. */
export const normalizedThinking = (model: Thinker, preference: ThinkingLevel | null | undefined): ThinkingLevel =>
  resolveThinkingLevel(model, preference ?? undefined)
