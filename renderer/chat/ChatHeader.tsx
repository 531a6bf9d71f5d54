import type { Bot } from '#contract/bots/bot.ts'

import { BotAvatar } from '../kit/Avatar.tsx'
import type { AvatarState } from '../kit/avatarPaths.ts'
import styles from './ChatScreen.module.css'

export function ChatHeader({ bot, state }: { bot: Bot; state: AvatarState }) {
  return (
    <header className={styles['header']}>
      <BotAvatar bot={bot} size={28} state={state} />
      <h1 title={bot.name}>{bot.name}</h1>
    </header>
  )
}
