/** The user's languages as tags, the preferred one first, from what the session's environment or the system says. */
export function preferredLanguages(env: NodeJS.ProcessEnv = process.env): string[] {
  const listed = [env['LANGUAGE'], env['LC_ALL'], env['LC_MESSAGES'], env['LANG']]
  const tags = listed.flatMap((value) => value?.split(':') ?? []).flatMap(languageTag)
  // Of all that know the system's locale, a collator is made ten times as fast as a date format.
  const system = new Intl.Collator().resolvedOptions().locale
  return [...new Set([...tags, system])]
}

/** "zh_CN.UTF-8" is "zh-CN"; "C" and "POSIX" name no language. */
function languageTag(name: string): string[] {
  const tag = name.replace(/[.@].*$/, '').replaceAll('_', '-')
  if (!tag || tag === 'C' || tag === 'POSIX') return []
  try {
    return Intl.getCanonicalLocales(tag)
  } catch {
    return []
  }
}
