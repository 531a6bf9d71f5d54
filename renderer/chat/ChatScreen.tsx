/*
 * Fills the chat area from the navigation view: a group if a chat view carries a groupId,
 * otherwise the shown Bot's direct chat, or, with no Bot, an empty area that offers a retry when
 * the workspace holds an error.
 */
import { useNavigation } from '../base/navigation.ts'
import { useWorkspace, useWorkspaceSource } from '../base/workspace.ts'
import { GroupScreen } from '../groups/GroupScreen.tsx'
import { useReadWhileShown } from '../sidebar/useReadWhileShown.ts'
import styles from './ChatScreen.module.css'
import { DirectChat } from './DirectChat.tsx'
import { targetKey } from './session/controllers.ts'
import { Unreadable } from './Unreadable.tsx'
import { useShownBot } from './useShownBot.ts'

/** The conversation that is open. */
export function ChatScreen() {
  const { view } = useNavigation()
  if (view.name === 'chat' && view.groupId !== undefined) return <GroupScreen key={view.groupId} groupId={view.groupId} view={view} />
  return <BotScreen />
}

function BotScreen() {
  const { view } = useNavigation()
  const { refresh } = useWorkspaceSource()
  const bot = useShownBot()
  const error = useWorkspace((workspace) => workspace.error)
  // Runs before the early return, so the order of hooks is the same with and without a Bot.
  useReadWhileShown(useWorkspace(({ entries }) => entries.find(({ conversationKey }) => conversationKey === `dm:${bot?.id}`)))
  if (!bot) return <main className={styles['screen']}>{error && <Unreadable onRetry={() => void refresh()} />}</main>
  const { topicId, draftId } = view.name === 'chat' ? view : {}
  const target = { botId: bot.id, topicId, draftId }
  // Another target gives another key, so the chat mounts anew and keeps no local state of the one
  // before.
  return <DirectChat key={targetKey(target)} bot={bot} target={target} />
}
