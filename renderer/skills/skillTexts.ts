import type { Skill } from '#contract/skills/skill.ts'
import type { Language } from '#contract/text/language.ts'
import type { Translator } from '#contract/text/translator.ts'

import { listTime } from '../common/timeLabels.ts'

/** Where a skill is from, and when its Bot last went by it. */
export const skillFacts = ({ source, lastUsedAt }: Skill, t: Translator, language: Language): string =>
  [t(`skills.source.${source}`), lastUsedAt ? t('skills.usedAt', { when: listTime(new Date(lastUsedAt), language) }) : t('skills.usedNever')].join(' · ')
