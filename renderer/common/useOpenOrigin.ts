/*
 * Looks up where a conversation is found now and navigates there, focusing the message if one is
 * known. The work goes through `useAction`, so a second click during a search does nothing, and
 * leaving the component aborts it.
 */
import type { InboxOrigin } from '#contract/inbox/origin.ts'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspaceSource } from '../base/workspace.ts'
import { locateConversation } from './locateConversation.ts'
import { type Action, useAction } from './useAction.ts'

const SEARCH_MS = 30_000

/** Leads back to the conversation and the message that something came from. */
export function useOpenOrigin(origin: InboxOrigin | undefined): Pick<Action, 'busy' | 'error'> & { open: () => void } {
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const workspace = useWorkspaceSource()
  const { busy, error, run } = useAction()
  const open = (): void =>
    void run(async (signal) => {
      const { conversationId, botId, messageId } = origin ?? {}
      if (!conversationId) return
      const search = AbortSignal.any([signal, AbortSignal.timeout(SEARCH_MS)])
      const target = await locateConversation(requirePeer(peer), conversationId, search, workspace.getSnapshot(), botId ?? undefined)
      // Asks `signal`, not `search`: a target that was found is still followed if the time limit
      // passes at that moment.
      if (!signal.aborted) navigate({ ...target, ...(messageId && { focus: { messageId } }) })
    })
  return { busy, error, open }
}
