import type { Bot } from '#contract/bots/bot.ts'

/** No name that somebody looks for by typing is longer. */
const MAX_QUERY = 60

/** The beginning of a member's name that ends at the caret, without its at sign; nothing where none is being written. */
export function mentionQuery(text: string, caret: number): string | undefined {
  const at = text.lastIndexOf('@', caret - 1)
  const query = text.slice(at + 1, caret)
  // An address of mail has a letter there.
  if (caret === 0 || at < 0 || /[\w.+-]/.test(text.charAt(at - 1))) return undefined
  return query.length > MAX_QUERY || /^\s|\n/.test(query) ? undefined : query
}

/** The members that may be meant, those first whose name begins so. */
export function mentionOptions(query: string, members: readonly Bot[]): Bot[] {
  const wanted = query.toLocaleLowerCase()
  const begins = ({ name }: Bot): boolean => name.toLocaleLowerCase().startsWith(wanted)
  const found = members.filter(({ name, archivedAt }) => !archivedAt && name.toLocaleLowerCase().includes(wanted))
  return [...found.filter(begins), ...found.filter((member) => !begins(member))]
}
