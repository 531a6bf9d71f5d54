import type { Bot } from '#contract/bots/bot.ts'

import { useTexts } from '../kit/texts.ts'
import { useBuiltinCatalog } from '../roles/useBuiltinCatalog.ts'

/** With what a conversation could begin: a Bot's own texts, in the person's language as long as they are those of its role. */
export function useStarters({ quickPrompts = [], role }: Bot): readonly string[] {
  const { language } = useTexts()
  const { catalog } = useBuiltinCatalog(role != null)
  const texts = catalog?.roles.find(({ id }) => id === role?.id)?.quickPromptsByLanguage
  const areOfRole = texts && [texts.zh, texts.en].some((known) => known.join('\n') === quickPrompts.join('\n'))
  return areOfRole && texts[language].length > 0 ? texts[language] : quickPrompts
}
