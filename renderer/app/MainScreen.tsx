import { Suspense } from 'react'

import { useNavigation } from '../base/navigation.ts'
import { useShownBot } from '../chat/useShownBot.ts'
import { Sidebar } from '../sidebar/Sidebar.tsx'
import { AppMenu } from './AppMenu.tsx'
import styles from './MainScreen.module.css'
import { overlays, screens } from './places.ts'
import { sidebarPlaces } from './sidebarPlaces.ts'

/**
 * The sidebar, and beside it whatever the window shows at the moment. While the brain is away all of it stays to be read, and
 * only the composer takes what is typed: nothing else could keep it.
 */
export function MainScreen({ away }: { away: boolean }) {
  const { view } = useNavigation()
  // What has no screen yet leaves the conversation where it is.
  const Screen = screens[view.name] ?? screens.chat
  const current = useConversationKey(Screen === screens.chat)

  return (
    <>
      <div className={styles['columns']}>
        <div inert={away} className={styles['part']}>
          <Sidebar current={current} places={sidebarPlaces} foot={<AppMenu />} />
        </div>
        <div inert={away && Screen !== screens.chat} className={styles['part']}>
          <Suspense fallback={<main />}>
            <Screen />
          </Suspense>
        </div>
      </div>
      <div inert={away}>
        {overlays.map((Overlay, index) => <Overlay key={index} />)}
      </div>
    </>
  )
}

/** The row of the sidebar that the screen belongs to. */
function useConversationKey(inChat: boolean): string | undefined {
  const { view } = useNavigation()
  const bot = useShownBot()
  if (!inChat) return undefined
  return view.name === 'chat' && view.groupId !== undefined ? `group:${view.groupId}` : bot && `dm:${bot.id}`
}
