/*
 * Puts the sidebar beside the screen of the current view, and the overlays over both. The sidebar
 * deals in conversation keys such as `dm:vesk`, which `open` turns back into a view.
 */
import { useShownBot } from '../chat/useShownBot.ts'
import { Sidebar } from '../sidebar/Sidebar.tsx'
import { AppMenu } from './AppMenu.tsx'
import styles from './MainScreen.module.css'
import { useNavigation } from './navigation.ts'
import { overlays, screens } from './places.ts'
import { useRpc } from './rpc.ts'

/** The sidebar, and beside it whatever the window shows at the moment. */
export function MainScreen() {
  const { peer } = useRpc()
  const { view, navigate } = useNavigation()
  const bot = useShownBot()
  const groupId = view.name === 'chat' ? view.groupId : undefined
  // Undefined while neither a group nor a Bot is shown, so `open` then takes any key.
  const current = groupId === undefined ? bot && `dm:${bot.id}` : `group:${groupId}`
  const Screen = screens[view.name] ?? screens.chat

  const open = (conversationKey: string): void => {
    if (conversationKey === current) return
    const [kind, id] = conversationKey.split(':')
    navigate(kind === 'group' ? { name: 'chat', groupId: id } : { name: 'chat', botId: id })
    // The window has moved on already, so a failure here is passed over.
    peer?.call('sidebar.open', { conversationKey }).catch(() => {})
  }
  return (
    <>
      <div className={styles['columns']}>
        <Sidebar current={current} onOpen={open} foot={<AppMenu />} />
        <Screen />
      </div>
      {overlays.map((Overlay, index) => <Overlay key={index} />)}
    </>
  )
}
