import type { Message } from '#contract/chat/message.ts'
import { saidText } from '#contract/execution/question.ts'
import type { Group } from '#contract/groups/group.ts'

import type { Brain } from '../../brain.ts'
import type { GroupContext, GroupMessage, GroupPart } from '../../extensions/context/groupContext.ts'
import { groupWork as words } from '../../words/groupWork.ts'
import { workplaceOf } from '../../tools/workplace.ts'

const MAX_MESSAGES = 50
const MAX_TASKS = 50
const MAX_RUNS = 200
const MAX_DESCRIPTION = 300

interface Place {
  readonly groupId: string
  readonly botId: string
  readonly topicId: string
}

/** What a member is to know of its group at this moment. Its own part of the conversation is in its session. */
export function groupContext(brain: Brain, { groupId, botId, topicId }: Place): GroupContext {
  const { store } = brain
  const group = store.groups.get(groupId)
  if (!group) throw new Error('The group is gone.')
  const tasks = store.groupTasks.list(groupId, { status: 'open', limit: MAX_TASKS })
  const nameOf = (id: string | null | undefined): string => store.bots.get(id ?? '')?.name ?? ''
  return {
    information: words.information(group.name),
    parts: [
      ...(group.announcement ? [{ text: words.announcement(group.announcement), stable: true }] : []),
      ...memberParts(brain, group, botId),
      // The oldest go first where room is short.
      ...tasks.map(({ id, title, assigneeBotId, activity }, index) => ({
        text: words.task(id, title, nameOf(assigneeBotId), activity?.state ?? 'open'), taskRank: tasks.length - index,
      })),
    ],
    messages: messagesOf(brain, { groupId, botId, topicId }),
    images: [],
    imageStatus: [],
    workplace: workplaceOf(brain, { bot: { id: botId }, topicId }).primary,
  }
}

function memberParts({ store }: Brain, group: Group, botId: string): GroupPart[] {
  return group.members.flatMap((member) => {
    const bot = store.bots.get(member.botId)
    if (!bot) return []
    const line = (description: string | undefined) =>
      words.member({ id: bot.id, name: bot.name, description }, bot.id === group.coordinatorBotId, bot.id === botId)
    return [{ text: line(bot.description?.slice(0, MAX_DESCRIPTION)), compact: line(undefined), stable: true }]
  })
}

/** What others said where the member works, and in a task's thread also what was said in the topic above it. */
function messagesOf({ store }: Brain, { botId, topicId }: Place): GroupMessage[] {
  const parentId = store.topics.get(topicId)?.threadOf
  const answered = new Set(store.runs.list({ botId, conversationId: topicId }, { limit: MAX_RUNS }).map(({ userMessageId }) => userMessageId))
  /** The Bot read it already as the result of its call. */
  const wasAskedFor = (runId: string | null): boolean => {
    const run = runId === null ? undefined : store.runs.get(runId)
    return run?.triggerKey?.startsWith('tool:') === true && run.parentRunId !== null && store.runs.get(run.parentRunId)?.botId === botId
  }
  const isNews = ({ id, botId: author, role, status, content, runId }: Message): boolean =>
    author !== botId && !answered.has(id) && role !== 'error' && status !== 'streaming' && content.trim() !== '' && !wasAskedFor(runId)
  const read = (id: string, priority: boolean): GroupMessage[] =>
    store.messages.list(id, { limit: MAX_MESSAGES }).filter(isNews).map((message) => {
      const botName = store.bots.get(message.botId ?? '')?.name
      const attachments = message.attachments?.map(({ kind, id: attachmentId }) => ({ kind, id: attachmentId }))
      return {
        id: message.id, role: message.role, text: saidText(message), priority,
        ...(botName !== undefined && { botName }),
        ...(attachments && attachments.length > 0 && { attachments }),
      }
    })
  return [...(parentId ? read(parentId, false) : []), ...read(topicId, true)]
}
