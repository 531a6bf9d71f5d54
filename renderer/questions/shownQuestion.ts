/*
 * Puts a paused question into the person's language and spots answers worded like a grant of
 * rights. Only pauses with fixed options are translated; any other question passes through as it
 * came. The permission check reads whatever labels and descriptions it is handed, which is why its
 * pattern covers both Chinese and English.
 */
import type { UserQuestion, UserQuestionPause } from '#contract/execution/question.ts'
import { hasText } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

/** The question in the person's language, where the program itself asks it. */
export function shownQuestion({ question, fixedOptions }: UserQuestionPause, t: Translator): UserQuestion {
  if (!fixedOptions) return question
  const options = question.options.map((option) => {
    // Both texts must exist: the id 'x' needs group.plan.limit.x and group.plan.limit.xHint,
    // otherwise the option keeps its own label and description. The id itself never changes.
    const [label, hint] = [`group.plan.limit.${option.id}`, `group.plan.limit.${option.id}Hint`]
    return hasText(label) && hasText(hint) ? { ...option, label: t(label), description: t(hint) } : option
  })
  return { ...question, prompt: t('group.plan.limit.question'), options }
}

/**
 * English terms need word boundaries, so 'approve' matches but 'approved' doesn't; Chinese ones
 * match anywhere. Adding the g flag would make test remember its position between calls.
 */
const PERMISSION = new RegExp(
  [
    '权限|授权|审批|允许(?:一次|本次|始终|以后|访问|读取|写入|执行|操作)',
    String.raw`\b(?:permissions?|authori[sz]e|authori[sz]ation|approve|approval|grant(?:ing)?\s+access|allow\s+(?:access|once|always))\b`,
  ].join('|'),
  'i',
)

/** An answer that reads like a permission, which it isn't. */
export const soundsLikePermission = ({ options }: UserQuestion): boolean =>
  options.some(({ label, description }) => PERMISSION.test(`${label} ${description}`))
