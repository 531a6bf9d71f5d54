/*
 * Draws one conversation of the list and carries out what its menu offers. The row asks for a menu
 * by giving a place, the menu gives back an action, and choose either sends a change to the brain,
 * acts on this device, or opens a rename field or dialog. The brain's changes aren't applied here:
 * the row looks different once a new entry arrives through the props. Calls run through one
 * useAction, so they share the busy state and the error line below the row.
 */
import { memo, useEffect, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'
import type { SidebarEntry, SidebarKey } from '#contract/sidebar/sidebar.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspace } from '../base/workspace.ts'
import { conversationWork, type WorkState } from '../base/workState.ts'
import { snapshotEntry } from '../common/snapshotEntry.ts'
import { useAction } from '../common/useAction.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { CachedGroupAvatar } from '../kit/CachedAvatar.tsx'
import { useTexts } from '../kit/texts.ts'
import { ConversationMenu, type ConversationAction } from './ConversationMenu.tsx'
import { ConversationRow, type MenuPlace } from './ConversationRow.tsx'
import { ArchiveDialog } from './dialogs/ArchiveDialog.tsx'
import { MoveDialog } from './dialogs/MoveDialog.tsx'
import { RenameField } from './RenameField.tsx'
import styles from './Conversation.module.css'

const texts = {
  waiting: 'workspace.waiting',
  running: 'workspace.running',
  queued: 'workspace.queued',
} as const satisfies Record<WorkState, TextKey>
/**
 * The avatar knows fewer moods than the text: queued work is named in the row, but the avatar
 * stays idle until it runs.
 */
const avatarStates = { waiting: 'waiting', running: 'working', queued: 'idle' } as const

const NOTICE_MS = 2_000

export interface ConversationProps {
  entry: SidebarEntry
  bots: ReadonlyMap<string, Bot>
  groups: ReadonlyMap<string, Group>
  selected: boolean
  /**
   * Should stay the same function between draws, as a new one makes memo draw the row again.
   */
  onOpen: (key: SidebarKey) => void
}

/** A conversation in the list, with all that can be done with it there. */
export const Conversation = memo(function Conversation({ entry, bots, groups, selected, onOpen }: ConversationProps) {
  const { conversationKey: key } = entry
  const { peer } = useRpc()
  const { language, t } = useTexts()
  const summary = useWorkspace(({ summaries }) => summaries.get(key))
  // A plan that waits for the person outranks whatever work the workspace reports for this key.
  const state = useWorkspace((workspace) => (entry.waitingForPlan ? 'waiting' : conversationWork(workspace, key)))
  const { busy, error, run } = useAction()
  const [menu, setMenu] = useState<MenuPlace>()
  const [copied, setCopied] = useState(false)
  useEffect(() => {
    if (!copied) return
    // The third argument is handed to setCopied, so the notice goes after two seconds. Clearing
    // the timer keeps it from firing after the row is gone.
    const timer = setTimeout(setCopied, NOTICE_MS, false)
    return () => clearTimeout(timer)
  }, [copied])
  const { openBotPanel } = useNavigation()
  const [doing, setDoing] = useState<'rename' | 'move' | 'archive'>()

  const shown = snapshotEntry(entry, bots, groups, summary, t)
  // The prefix is cut by length and not checked. With 'group:7' this looks for a Bot 'up:7' and
  // finds none, while the next line looks for group '7'. So a key leads to a Bot or a group, or to
  // neither when its owner isn't in the maps.
  const bot = bots.get(key.slice('dm:'.length))
  const group = groups.get(key.slice('group:'.length))
  // Sends the key and just the fields that change. Without a peer the call is skipped and no error
  // is shown.
  const update = (change: Partial<SidebarEntry>): void =>
    void run(async () => peer?.call('sidebar.update', { conversationKey: key, ...change }))
  const choose = (action: ConversationAction): void => {
    const now = new Date().toISOString()
    switch (action) {
      // Pinning is kept as the time it was done, and null means not pinned, so the same action
      // serves both ways.
      case 'pin': return update({ pinnedAt: entry.pinnedAt ? null : now })
      case 'read': return update({ unread: !entry.unread })
      case 'profile': return bot && openBotPanel(bot.id)
      case 'hide': return update({ hiddenAt: now })
      case 'copy': return void run(async () => {
        await navigator.clipboard.writeText(summary?.conversationId ?? '')
        // Set after the write has succeeded. A refused clipboard ends up in the error line instead
        // of the notice.
        setCopied(true)
      })
      // Rename, move and archive are left here, exactly what doing can hold. An action added to
      // the type without a case of its own fails to compile at this line.
      default: return setDoing(action)
    }
  }
  const stop = (): void => setDoing(undefined)
  // RenameField closes on a result that counts as true, so the brain's answer is passed on. With
  // neither a Bot nor a group the result is undefined, but then the field isn't drawn either.
  const rename = async (name: string): Promise<unknown> =>
    bot ? requirePeer(peer).call('bots.update', { botId: bot.id, name }) : group && requirePeer(peer).call('groups.update', { groupId: group.id, name })

  return (
    <>
      {doing === 'rename' && (bot ?? group) ? (
        <RenameField name={shown.name} save={rename} close={stop} />
      ) : (
        <ConversationRow
          entry={shown}
          selected={selected}
          language={language}
          t={t}
          avatar={
            shown.members ? (
              <CachedGroupAvatar members={shown.members} memberCount={shown.memberCount} />
            ) : (
              <BotAvatar bot={bot} size={44} label="" state={state ? avatarStates[state] : 'idle'} />
            )
          }
          work={state && { state, text: t(texts[state]) }}
          onOpen={() => onOpen(key)}
          onMenu={setMenu}
        />
      )}
      {copied && <p role="status" className={styles['note']}>{t('appMenu.copied')}</p>}
      {error && !busy && <p role="alert" className={styles['error']}>{t(error)}</p>}
      {menu && (
        <ConversationMenu
          {...menu}
          entry={entry}
          bot={bot}
          group={group}
          hasTopic={summary?.conversationId !== undefined}
          close={() => setMenu(undefined)}
          choose={choose}
        />
      )}
      {doing === 'move' && <MoveDialog entry={entry} close={stop} />}
      {doing === 'archive' && bot && <ArchiveDialog target={{ botId: bot.id, name: bot.name }} close={stop} />}
      {doing === 'archive' && group && <ArchiveDialog target={{ groupId: group.id, name: group.name }} close={stop} />}
    </>
  )
})
