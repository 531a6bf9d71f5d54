/*
 * Turns the two-language definitions of roles, groups and professions into plain data in one
 * language. catalogIn walks the three lists in their own order and passes roles to roleIn and
 * groups to groupIn, while professions are mapped in place. Lists of texts and ids are copied, so
 * a caller that alters them leaves the shared definitions alone.
 */
import type { BuiltinCatalog } from '#contract/builtin/methods.ts'
import type { BuiltinGroupView } from '#contract/builtin/groupTemplate.ts'
import type { BuiltinRoleView } from '#contract/builtin/role.ts'
import type { Language } from '#contract/text/language.ts'

import { type GroupTemplate, groupTemplates } from './groupTemplates.ts'
import { professions } from './professions.ts'
import { normsText, type Role } from './role.ts'
import { roles } from './roles/index.ts'

/** All that the program brings along, in one language. */
export const catalogIn = (language: Language): BuiltinCatalog => ({
  language,
  roles: roles.map((role) => roleIn(language, role)),
  groups: groupTemplates.map((template) => groupIn(language, template)),
  professions: professions.map(({ id, name, blurb, icon, roles: ids }) => ({ id, name: name[language], blurb: blurb[language], icon, roles: [...ids] })),
})

/**
 * The coordinator is put before the others here, so a template must not list it twice. A one-line
 * welcome with two quick starts gives five lines: the welcome, a blank one, the lead and two that
 * begin with "- ".
 */
function groupIn(language: Language, { id, name, summary, coordinator, others, announcement, welcome, quickStarts }: GroupTemplate): BuiltinGroupView {
  const lead = language === 'zh' ? '可以这样开始：' : 'Try starting with:'
  return {
    id, coordinator,
    name: name[language],
    summary: summary[language],
    members: [coordinator, ...others],
    announcement: announcement[language],
    // Pages know these last lines again, and offer them as buttons.
    welcome: [welcome[language], '', lead, ...quickStarts[language].map((text) => `- ${text}`)].join('\n'),
    quickStarts: [...quickStarts[language]],
  }
}

function roleIn(language: Language, { id, category, avatar, name, botName, summary, persona, starters, autoCheck = false, versions }: Role): BuiltinRoleView {
  // The tuple type promises at least one version, so the fallback only satisfies the type of at().
  // The version number below is the length, counted from 1, as roleUpdate expects.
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
