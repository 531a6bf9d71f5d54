/*
 * Makes Bots and a group with fixed ids and times, so that what is drawn from them looks the same
 * each time. The list from `exampleMembers` goes into `exampleGroup`, which links the members by
 * id and position.
 */
import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'

const time = '2026-03-04T08:15:00.000Z'

const looks = [
  ['cat', 'teal', 'dot'], ['blob', 'violet', 'marks'], ['circle', 'orange', 'dot'], ['blob', 'blue', 'dot'], ['cat', 'pink', 'marks'], ['circle', 'green', 'dot'],
] as const

/** Bots for tests and the gallery. */
export const exampleMembers = (...names: readonly string[]): Bot[] =>
  names.map((name, index) => {
    // The looks repeat after six names: index 6 gives 6 % 6 = 0 and looks like the first Bot
    // again.
    const [avatarShape, avatarColor, avatarEyes] = looks[index % looks.length] ?? looks[0]
    return {
      id: `00000000-0000-4000-8000-00000000010${index}`, name, isMain: false, category: 'chat', avatarShape, avatarColor, avatarEyes,
      systemPrompt: '', modelProvider: 'mine', modelId: 'model', thinkingLevel: 'off', createdAt: time, updatedAt: time,
    }
  })

/**
 * The first member coordinates, or nobody when the list is empty. `changes` are spread last and so
 * win over every default.
 */
export const exampleGroup = (members: readonly Bot[], changes: Partial<Group> = {}): Group => ({
  id: '00000000-0000-4000-8000-000000000200',
  name: 'Website',
  coordinatorBotId: members[0]?.id ?? '',
  announcement: '',
  autoRoundLimit: 8,
  paused: false,
  workplace: { kind: 'coordinator' },
  externalAgentStepContext: true,
  members: members.map(({ id }, position) => ({ botId: id, position, joinedAt: time })),
  conversationId: '00000000-0000-4000-8000-000000000201',
  createdAt: time,
  updatedAt: time,
  ...changes,
})
