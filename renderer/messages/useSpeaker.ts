import type { Bot } from '#contract/bots/bot.ts'
import type { Message } from '#contract/chat/message.ts'

import { useT } from '../kit/texts.ts'
import { useMessageScene } from './scene.ts'

/** Who wrote a reply: the conversation's Bot, or a member of the group. */
export function useSpeaker({ botId }: Pick<Message, 'botId'>): { bot: Bot | undefined; name: string } {
  const t = useT()
  const { bot, name, members } = useMessageScene()
  if (!members) return { bot, name }
  const member = members.get(botId ?? '')
  return { bot: member, name: member?.name ?? t('group.member') }
}
