import type { Message } from '#contract/chat/message.ts'

/** Which groups of tools a Bot's latest replies in a topic used, so that its next run starts with them. */
export interface ConversationToolGroupsRepo {
  recent(botId: string, topicId: string): string[]
  remember(messageId: string, botId: string, topicId: string, groups: string[]): void
}

type Reference = Pick<Message, 'id' | 'botId' | 'role' | 'status' | 'content' | 'createdAt' | 'routineTrigger'>

/** For what the person writes in a routine's topic: the routine's last trigger and its result. */
export type RoutineTopicReference = (
  topicId: string,
  botId: string,
  messageId: string,
  sourceRunId: string,
) => { trigger: Reference; result: Reference } | undefined
