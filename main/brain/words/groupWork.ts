import type { Bot } from '#contract/bots/bot.ts'

type Member = Pick<Bot, 'id' | 'name' | 'description'>

/** What members of a group read about working together. */
export const groupWork = {
  information: (name: string): string => `You work in the group "${name}", a team of AI agents that one person talks with.`,
  announcement: (text: string): string => `For all members: ${text}`,
  member: ({ id, name, description = '' }: Member, isCoordinator: boolean, isSelf: boolean): string =>
    `Member ${name} (${id})${isCoordinator ? ', coordinator' : ''}${isSelf ? ', you' : ''}${description ? `: ${description}` : ''}`,
  task: (id: string, title: string, assignee: string, state: string): string => `Task ${id} "${title}" of ${assignee}: ${state}`,
  coordinator: 'You coordinate this group: what the person writes reaches you unless they name other members. Answer yourself what you can answer well. Members have their own strengths, so hand them work that suits them.',
  colleague: 'You are a member of this group and were asked for your part. What you write is read by the person and the other members.',
}
