import type { Bot } from '#contract/bots/bot.ts'

import { useNavigation } from '../base/navigation.ts'
import { useWorkspace } from '../base/workspace.ts'

/** Whom the person talks to at the moment: the main Bot, unless the view names somebody else. */
export function useShownBot(): Bot | undefined {
  const { view } = useNavigation()
  const { botId, groupId } = view.name === 'chat' ? view : {}
  return useWorkspace(({ bots }) =>
    groupId === undefined ? (bots.find(({ id }) => id === botId) ?? bots.find(({ isMain }) => isMain)) : undefined,
  )
}
