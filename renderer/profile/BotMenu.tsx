/*
 * Offers to duplicate, share or archive a Bot from the panel's menu. Duplicating runs through an
 * action owned by the caller, which can thus show its error, while sharing and archiving each open
 * a dialog held in local state.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspaceSource } from '../base/workspace.ts'
import { creationError } from '../common/actionError.ts'
import type { Action } from '../common/useAction.ts'
import { MoreMenu } from '../kit/menu/MoreMenu.tsx'
import { useT } from '../kit/texts.ts'
import { ArchiveDialog } from '../sidebar/dialogs/ArchiveDialog.tsx'
import { ShareDialog } from '../teams/ShareDialog.tsx'

/** What can be done with the Bot as a whole. */
export function BotMenu({ bot, action: { busy, error, run } }: { bot: Bot; action: Action }) {
  const t = useT()
  const { peer } = useRpc()
  const { navigate, closeBotPanel } = useNavigation()
  const { refresh } = useWorkspaceSource()
  const [sharing, setSharing] = useState(false)
  const [archiving, setArchiving] = useState(false)
  const duplicate = async (): Promise<void> => {
    // A missing peer throws inside the action, so it ends up as the action's error like a failed
    // call.
    const copy = await run((signal) => requirePeer(peer).call('bots.duplicate', { botId: bot.id }, { signal }), creationError)
    // Without a copy the action has failed, and the panel stays open to show why.
    if (!copy) return
    // The workspace is read again before navigating, so that the new Bot can be found in it when
    // its chat opens.
    await refresh()
    closeBotPanel()
    navigate({ name: 'chat', botId: copy.id })
  }
  // An entry whose condition fails becomes false in the list. Sharing is for chat Bots that are no
  // agents, and the main Bot can't be archived; duplicating stays in sight for an agent, but
  // disabled.
  return (
    <>
      <MoreMenu
        label={t('panel.more')}
        entries={[
          {
            icon: 'copy',
            label: t('workspace.duplicate'),
            // Pressed again while nobody knows what came of it, it could make two.
            disabled: !peer || busy || error === 'workspace.createUncertain' || bot.kind === 'agent',
            onClick: () => void duplicate(),
          },
          bot.kind !== 'agent' && bot.category === 'chat' && { icon: 'download', label: t('workspace.share'), onClick: () => setSharing(true) },
          !bot.isMain && { icon: 'archive', danger: true, label: t('workspace.archiveBot'), onClick: () => setArchiving(true) },
        ]}
      />
      {sharing && <ShareDialog target={{ botIds: [bot.id] }} close={() => setSharing(false)} />}
      {archiving && <ArchiveDialog target={{ botId: bot.id, name: bot.name }} close={() => setArchiving(false)} onDone={closeBotPanel} />}
    </>
  )
}
