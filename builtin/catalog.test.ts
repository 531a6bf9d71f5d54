/*
 * Guards the built-in catalogue in two ways. The first test reads it in both languages and looks
 * for empty texts, texts in the wrong language, repeated ids, names or looks, and references to
 * roles that do not exist. The second compares a digest of each role's versions with a recorded
 * list. Most checks filter for offenders and expect an empty list, so a failure shows the
 * offending values themselves.
 */
import { createHash } from 'node:crypto'

import { expect, test } from 'vitest'

import { BOT_AVATAR_COLORS } from '#contract/bots/avatarColors.ts'
import { BuiltinCatalogSchema } from '#contract/builtin/methods.ts'
import { BuiltinRoleCategorySchema } from '#contract/builtin/role.ts'

import { catalogIn } from './catalog.ts'
import { professions } from './professions.ts'
import { roles } from './roles/index.ts'

test('the catalogue is whole in both languages, with a few roles on every shelf and no two that look or are named the same', () => {
  for (const language of ['zh', 'en'] as const) {
    const catalog = BuiltinCatalogSchema.parse(catalogIn(language))
    // Ids, names and looks share one list. The prefix `name ` keeps a Bot's name from clashing
    // with a role's id of the same spelling.
    const looks = catalog.roles.flatMap(({ id, defaultBotName, avatar: { shape, color } }) => [id, `name ${defaultBotName}`, `${shape} ${color}`])
    for (const { name, summary, announcement, welcome } of catalog.groups) {
      // Keeps the texts where the presence of Chinese characters does not match the language: in
      // `zh` those without any, in `en` those with even one.
      expect([name, summary, announcement, welcome].filter((text) => /\p{Script=Han}/u.test(text) !== (language === 'zh')), name).toEqual([])
    }
    // A value is a repeat if it first occurs at an earlier index: `a, b, a` leaves the second `a`.
    expect(looks.filter((look, index) => looks.indexOf(look) !== index)).toEqual([])
    for (const { id, name, summary, persona, norms, quickPrompts } of catalog.roles) {
      // The norms are split so that each line is checked by itself; a blank line among them fails
      // too.
      const texts = [name, summary, persona, ...norms.split('\n'), ...quickPrompts]
      expect(texts.filter((text) => text.trim() === '' || /\p{Script=Han}/u.test(text) !== (language === 'zh')), id).toEqual([])
      expect(quickPrompts, id).toHaveLength(3)
    }
  }
  // Equal sets work both ways: no category without a role, and no role in an unknown category.
  expect(new Set(roles.map(({ category }) => category))).toEqual(new Set(BuiltinRoleCategorySchema.options))
  expect(roles.filter(({ avatar }) => !BOT_AVATAR_COLORS.some((color) => color === avatar.color))).toEqual([])
  const known = new Set(roles.map(({ id }) => id))
  const named = [...professions.flatMap((profession) => profession.roles), ...catalogIn('en').groups.flatMap(({ members }) => members)]
  expect(named.filter((id) => !known.has(id))).toEqual([])
})

/** Of each role's versions, in their order. A change to a role is a new version, whose digest comes behind the others. */
const released = {
  assistant: '46ba2501',
  'code-reviewer': '57142069',
  'data-analyst': 'e87213cd',
  editor: '63d86f3c',
  'everyday-planner': '14ee1620',
  'fault-finder': 'e695d7f2',
  'interface-designer': 'aef193b3',
  'minute-taker': '6da6ed63',
  'paper-reader': '775cdbbe',
  'product-manager': 'ad8dbd8e',
  'project-planner': '9826eccf',
  researcher: 'eeae1404',
  'software-developer': 'd1fed3e1',
  'thinking-partner': 'd5db55a2',
  translator: '614aeffe',
  tutor: '4977e3f2',
  'user-researcher': 'b467fb31',
  writer: '623169a6',
}

test('no version of a role changes once it is out, since it tells what the person changed in a Bot made from it', () => {
  // The first eight hex digits of a SHA-256 over the JSON text. The order of fields counts as
  // well, so merely moving one changes the digest.
  const digest = (value: unknown): string => createHash('sha256').update(JSON.stringify(value)).digest('hex').slice(0, 8)
  // Digests of several versions are joined by a space, so a second version turns `a` into `a b`. A
  // new role needs an entry above too.
  expect(Object.fromEntries(roles.map(({ id, versions }) => [id, versions.map(digest).join(' ')]))).toEqual(released)
})
