import type { Language } from './language.ts'

/** Asks a Bot to use the named skill for the task that follows. */
export const SKILL_COMMAND_TEMPLATES: Readonly<Record<Language, string>> = {
  zh: '请使用技能「{name}」处理下面的任务：\n',
  en: 'Use the skill “{name}” for the following task:\n',
}
