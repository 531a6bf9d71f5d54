import { useEffect, useMemo } from 'react'

import type { StartupSnapshot } from '#contract/desktop/startupSnapshot.ts'

import { useRpc } from '../../base/rpc.ts'
import { useSettings } from '../../base/settings.ts'
import { type SnapshotConversation, useStartupDisplay } from '../../base/startup/display.ts'
import { useWorkspace } from '../../base/workspace.ts'
import { MAX_NAME, snapshotEntry } from '../../common/snapshotEntry.ts'

const QUIET_MS = 500
const MAX_ENTRIES = 50
const MAX_INBOX = 1_000_000

/** Keeps a picture of the main screen for the next start, taken whenever the screen has come to rest. */
export function StartupCapture(): null {
  const snapshot = useSnapshot()
  useEffect(() => {
    if (!snapshot) return
    const timer = setTimeout(() => {
      // Without it the next start shows the picture before.
      window.veskbotStartup?.save(snapshot).catch(() => {})
    }, QUIET_MS)
    return () => clearTimeout(timer)
  }, [snapshot])
  return null
}

/** The screen as it is, as soon as all of it is there. */
function useSnapshot(): StartupSnapshot | undefined {
  const { peer, state } = useRpc()
  const { settings, t } = useSettings()
  const { loading, error, bots, groups, entries, sections, summaries, inboxCount } = useWorkspace((workspace) => workspace)
  const display = useStartupDisplay()
  const isWhole = peer && state === 'ready' && !loading && !error && display && !display.cleared
  const last = display?.snapshot?.conversation
  const visible = display?.conversation

  return useMemo(() => {
    if (!isWhole || !settings?.onboardingCompleted) return undefined
    const botsById = new Map(bots.map((bot) => [bot.id, bot]))
    const groupsById = new Map(groups.map((group) => [group.id, group]))
    const exists = ({ botId, groupId }: SnapshotConversation): boolean =>
      groupId === undefined ? botId !== undefined && botsById.has(botId) : groupsById.has(groupId)
    // The last conversation isn't lost only because its messages are still to come.
    if (!visible && last && exists(last)) return undefined
    return {
      version: 1,
      language: settings.language,
      theme: settings.theme,
      entries: entries
        .slice(0, MAX_ENTRIES)
        .map((entry) => snapshotEntry(entry, botsById, groupsById, summaries.get(entry.conversationKey), t)),
      sections: sections.slice(0, MAX_ENTRIES).map(({ id, name, collapsed }) => ({ id, name: name.slice(0, MAX_NAME), collapsed })),
      inboxCount: Math.min(inboxCount, MAX_INBOX),
      ...(settings.userAvatar && { userAvatarImage: true }),
      // Nothing is kept of a Bot that is gone.
      ...(visible && exists(visible) && { conversation: visible }),
    }
  }, [isWhole, settings, t, bots, groups, entries, sections, summaries, inboxCount, last, visible])
}
