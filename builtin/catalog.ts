import type { BuiltinCatalog } from '#contract/builtin/methods.ts'
import type { BuiltinRoleView } from '#contract/builtin/role.ts'
import type { Language } from '#contract/text/language.ts'

import { professions } from './professions.ts'
import { normsText, type Role } from './role.ts'
import { roles } from './roles/index.ts'

/** All that the program brings along, in one language. */
export const catalogIn = (language: Language): BuiltinCatalog => ({
  language,
  roles: roles.map((role) => roleIn(language, role)),
  professions: professions.map(({ id, name, blurb, icon, roles: ids }) => ({ id, name: name[language], blurb: blurb[language], icon, roles: [...ids] })),
})

function roleIn(language: Language, { id, category, avatar, name, botName, summary, persona, starters, autoCheck = false, versions }: Role): BuiltinRoleView {
  const { norms, permissions } = versions.at(-1) ?? versions[0]
  return {
    id, category, avatar, autoCheck,
    version: versions.length,
    name: name[language],
    defaultBotName: botName[language],
    summary: summary[language],
    persona: persona[language],
    norms: normsText(norms[language]),
    permissionOverrides: permissions,
    quickPrompts: [...starters[language]],
    quickPromptsByLanguage: { zh: [...starters.zh], en: [...starters.en] },
  }
}
