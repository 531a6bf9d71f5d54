/*
 * Looks up Bots by id for display, and finds the member that a model means when it names one.
 */
import type { Bot } from '#contract/bots/bot.ts'

import type { Brain } from '../../brain.ts'
import { groupWork as words } from '../../words/groupWork.ts'

export const nameOf = ({ store }: Brain, botId: string): string => store.bots.get(botId)?.name ?? ''

/** Another member, as a model names it: by id or by name. */
export function memberNamed({ store }: Brain, groupId: string, selfId: string, named: string): Bot {
  const members = store.groups.get(groupId)?.members ?? []
  const others = members.flatMap(({ botId }) => (botId === selfId ? [] : store.bots.get(botId) ?? []))
  const wanted = named.replace(/^@/, '').trim().toLowerCase()
  // Where two members share a name, the first in the group's order is taken.
  const found = others.find(({ id, name }) => id === wanted || name.toLowerCase() === wanted)
  // The error lists the names that would have worked, so the model can correct itself.
  if (!found) throw new Error(words.noMember(others.map(({ name }) => name)))
  return found
}
