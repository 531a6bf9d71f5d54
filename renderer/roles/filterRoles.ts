import type { BuiltinRoleView } from '#contract/builtin/role.ts'

/** Those that have every word somewhere in what people see of them. */
export function filterRoles(roles: readonly BuiltinRoleView[], query: string): readonly BuiltinRoleView[] {
  const words = query.normalize('NFKC').toLowerCase().split(/\s+/)
  return roles.filter(({ name, defaultBotName, summary }) => {
    const text = `${name} ${defaultBotName} ${summary}`.toLowerCase()
    return words.every((word) => text.includes(word))
  })
}
