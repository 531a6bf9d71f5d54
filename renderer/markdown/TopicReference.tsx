/*
 * Draws a reference to a topic as a button that first locates the conversation and then navigates
 * to the view found. If the target names a message, the view gets it as its focus.
 */
import type { ReactNode } from 'react'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspaceSource } from '../base/workspace.ts'
import { locateConversation } from '../common/locateConversation.ts'
import { useAction } from '../common/useAction.ts'
import { useT } from '../kit/texts.ts'
import styles from './Markdown.module.css'
import type { TopicTarget } from './references.ts'

const LIMIT_MS = 30_000

/** Leads to another conversation, wherever that is. */
export function TopicReference({ target, children }: { target: TopicTarget; children: ReactNode }) {
  const t = useT()
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const workspace = useWorkspaceSource()
  const { busy, run } = useAction()
  const open = async (): Promise<void> => {
    const { conversationId, messageId } = target
    // The search ends with the action's signal or after 30 seconds, whichever comes first. The
    // peer is required inside run, so an error there takes the same way as one from the search.
    const view = await run((signal) =>
      locateConversation(requirePeer(peer), conversationId, AbortSignal.any([signal, AbortSignal.timeout(LIMIT_MS)]), workspace.getSnapshot()),
    )
    // Without a view the person stays where they are.
    if (view) navigate(messageId === undefined ? view : { ...view, focus: { messageId } })
  }
  return (
    <button type="button" title={t('chat.openTopicReference')} disabled={busy} className={styles['link']} onClick={() => void open()}>
      {children}
    </button>
  )
}
