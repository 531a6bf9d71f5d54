import type { Language } from './language.ts'

/** Asks a Bot to use the named skill for the task that follows. */
export const SKILL_COMMAND_TEMPLATES: Readonly<Record<Language, string>> = {
  zh: '请使用技能「{name}」处理下面的任务：\n',
  en: 'Use the skill “{name}” for the following task:\n',
}

/** What a step says in which a Bot read how a skill is done. */
export const skillUse = (name: string, language: Language): string => (language === 'zh' ? `用了技能「${name}」` : `Used skill "${name}"`)
