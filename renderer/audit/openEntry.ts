/*
 * Leads from an audit entry to the conversation it came from, and to the message and tool call
 * where these are known. It goes through the Bot's runs page by page until the run's id matches,
 * and otherwise relies on the conversation named in the entry's detail.
 */
import type { AuditEntry } from '#contract/audit/entry.ts'

import type { ChatView } from '../base/navigation.ts'
import type { BrainPeer } from '../base/rpc.ts'
import type { Workspace } from '../base/workspace.ts'
import { locateConversation } from '../common/locateConversation.ts'
import { pages, PAGE } from '../common/owners.ts'

const MAX_PAGES = 25

/** Finds the reply of the run that an entry belongs to. */
export async function viewOfEntry(peer: BrainPeer, { botId, runId, detail }: AuditEntry, signal: AbortSignal, workspace: Workspace): Promise<ChatView> {
  let searched = 0
  for await (const runs of pages((before) => peer.call('chat.runs', { botId, ...before, limit: PAGE }, { signal }))) {
    const run = runs.find(({ id }) => id === runId)
    if (run) {
      const target = await locateConversation(peer, run.conversationId, signal, workspace, botId)
      const { messageId } = run
      // A tool call is passed on only together with a message.
      return { ...target, ...(messageId && { focus: { messageId, ...(detail.toolCallId && { toolCallId: detail.toolCallId }) } }) }
    }
    // Counted after a page was searched, so at most 25 pages are looked through.
    if (++searched === MAX_PAGES) break
  }
  // With neither a run nor a conversation the promise rejects, which callers have to handle.
  if (!detail.conversationId) throw new Error('Run unavailable')
  return locateConversation(peer, detail.conversationId, signal, workspace, botId)
}
