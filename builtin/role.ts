import type { BuiltinOverrides, BuiltinRoleCategory } from '#contract/builtin/role.ts'
import type { Language } from '#contract/text/language.ts'

export type InBoth<Content> = Readonly<Record<Language, Content>>

/** What Bots made from the role follow when a newer version comes. */
export interface RoleVersion {
  /** The rules of its work, one each. */
  norms: InBoth<readonly string[]>
  /** What it decides differently from the person's own settings: no more than the work needs. */
  permissions: BuiltinOverrides
}

export interface Role {
  id: string
  category: BuiltinRoleCategory
  name: InBoth<string>
  /** What a Bot made from it is called. */
  botName: InBoth<string>
  summary: InBoth<string>
  persona: InBoth<string>
  avatar: { shape: string; color: string; eyes: string }
  /** Up to three; the first can be answered without a file or a folder. */
  starters: InBoth<readonly string[]>
  /** Its changes are checked before it says that it is done. */
  autoCheck?: boolean
  /** The last one is in force. Those before tell what the person changed in a Bot since, so none of them is ever edited. */
  versions: readonly [RoleVersion, ...RoleVersion[]]
}

/** As the person sees and edits them. */
export const normsText = (rules: readonly string[]): string => rules.map((rule) => `- ${rule}`).join('\n')
