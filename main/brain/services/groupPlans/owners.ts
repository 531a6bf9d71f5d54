import type { Bot } from '#contract/bots/bot.ts'
import type { GroupPlanStep } from '#contract/groups/plan.ts'

import { groupPlans as words } from '../../words/groupPlans.ts'

/** The member that a plan means: by its id, or by a role that fits nobody else. */
export function ownerOf(members: readonly Bot[], owner: GroupPlanStep['owner']): Bot {
  const wanted = 'botId' in owner ? owner.botId : owner.role
  const found = 'botId' in owner ? members.filter(({ id }) => id === wanted) : membersInRole(members, wanted)
  const [member] = found
  if (!member || found.length > 1) throw new Error(words.noOwner(wanted, members.map(({ name, id }) => `${name} (${id})`)))
  return member
}

/** The closest way in which anybody fits: a name goes before a role, and that before a description. */
function membersInRole(members: readonly Bot[], role: string): readonly Bot[] {
  const wanted = key(role)
  const ways: ((member: Bot) => boolean)[] = [
    ({ name }) => key(name) === wanted,
    ({ role: made }) => made != null && key(made.id) === wanted,
    ({ description = '', name }) => key(name).includes(wanted) || key(description).includes(wanted),
  ]
  return ways.map((fits) => members.filter(fits)).find((found) => found.length > 0) ?? []
}

const key = (text: string): string => text.normalize('NFKC').toLowerCase().replace(/[\s\p{P}]/gu, '')
