import type { Bot } from '#contract/bots/bot.ts'

import { useNavigation } from '../shell/navigation.ts'
import { useWorkspace } from '../sidebar/workspace.ts'

/** Whom the person talks to at the moment: the main Bot, unless the view names another. */
export function useShownBot(): Bot | undefined {
  const { view } = useNavigation()
  const { bots } = useWorkspace()
  if (view.name !== 'chat' || view.groupId) return undefined
  return bots.find(({ id }) => id === view.botId) ?? bots.find(({ isMain }) => isMain)
}
