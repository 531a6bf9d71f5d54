/*
 * Lists the rights that a role decides about as short texts with a tone, and leaves out categories
 * it says nothing on.
 */
import type { BuiltinRoleView } from '#contract/builtin/role.ts'
import type { Translator } from '#contract/text/translator.ts'

import type { StatusTone } from '../kit/tones.ts'
import { localCategories, sharingCategories } from '../permissions/categories.ts'

/** Those that a role can decide about. */
export const roleCategories = [...localCategories, 'web', ...sharingCategories] as const
/**
 * Needs an entry for each level that an override can have.
 */
const tones = { always: 'ok', ask: 'warn', never: 'danger' } as const

/** What a role decides about its rights, in words. */
export function permissionItems({ permissionOverrides }: Pick<BuiltinRoleView, 'permissionOverrides'>, t: Translator): { text: string; tone: StatusTone }[] {
  return roleCategories.flatMap((category) => {
    const level = permissionOverrides[category]
    if (!level) return []
    // A command that may always run gets a text of its own, because it does so in the sandbox. For
    // run_command at 'always' the words change, while the tone remains 'ok'.
    const isConfined = category === 'run_command' && level === 'always'
    return {
      text: t('builtin.permissionLine', {
        category: t(`permissions.category.${category}`),
        level: t(isConfined ? 'builtin.permission.sandboxedCommand' : `permissions.level.${level}`),
      }),
      tone: tones[level],
    }
  })
}
