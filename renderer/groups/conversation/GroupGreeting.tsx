/*
 * Greets the person in an empty topic with the members as buttons and a hint that names the
 * coordinator. Picking a member passes a change of the draft to write, which leaves the draft
 * itself to the caller.
 */
import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'

import styles from '../../chat/ChatScreen.module.css'
import type { DraftChange } from '../../common/composerDrafts.ts'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { useT } from '../../kit/texts.ts'
import own from './GroupGreeting.module.css'

export interface GroupGreetingProps {
  group: Group
  members: readonly Bot[]
  write: (change: DraftChange) => void
}

/** Stands for a topic in which nothing has been said: who is there, and how one turns to them. */
export function GroupGreeting({ group, members, write }: GroupGreetingProps) {
  const t = useT()
  const turnTo = ({ id, name }: Bot): void => write(({ text, picks = [] }) => ({ text: `@${name} ${text}`, picks: [...picks, { id, name }] }))
  const coordinator = members.find(({ id }) => id === group.coordinatorBotId)
  return (
    <div className={styles['greeting']}>
      <ul className={own['members']}>
        {members.map((bot) => (
          <li key={bot.id}>
            <button type="button" title={t('group.mentionMember', { name: bot.name })} onClick={() => turnTo(bot)}>
              <BotAvatar bot={bot} size={56} label="" />
              <span>{bot.name}</span>
            </button>
          </li>
        ))}
      </ul>
      <h1>{t('group.empty')}</h1>
      <p>{t('group.emptyHint', { coordinator: coordinator?.name ?? t('group.member') })}</p>
    </div>
  )
}
