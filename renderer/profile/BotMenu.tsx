import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspaceSource } from '../base/workspace.ts'
import { creationError } from '../common/actionError.ts'
import type { Action } from '../common/useAction.ts'
import { IconButton } from '../kit/Button.tsx'
import { Icon } from '../kit/Icon.tsx'
import { ContextMenu, MenuItem } from '../kit/menu/ContextMenu.tsx'
import { useT } from '../kit/texts.ts'
import { ArchiveDialog } from '../sidebar/dialogs/ArchiveDialog.tsx'
import { ShareDialog } from '../teams/ShareDialog.tsx'

/** What can be done with the Bot as a whole. */
export function BotMenu({ bot, action: { busy, error, run } }: { bot: Bot; action: Action }) {
  const t = useT()
  const { peer } = useRpc()
  const { navigate, closeBotPanel } = useNavigation()
  const { refresh } = useWorkspaceSource()
  const [opener, setOpener] = useState<HTMLElement>()
  const [sharing, setSharing] = useState(false)
  const [archiving, setArchiving] = useState(false)
  const close = (): void => setOpener(undefined)
  const duplicate = async (): Promise<void> => {
    close()
    const copy = await run((signal) => requirePeer(peer).call('bots.duplicate', { botId: bot.id }, { signal }), creationError)
    if (!copy) return
    await refresh()
    closeBotPanel()
    navigate({ name: 'chat', botId: copy.id })
  }
  const place = opener?.getBoundingClientRect()
  return (
    <>
      <IconButton
        variant="ghost"
        label={t('panel.more')}
        title={t('panel.more')}
        aria-haspopup="menu"
        aria-expanded={opener !== undefined}
        onClick={({ currentTarget }) => setOpener(opener ? undefined : currentTarget)}
      >
        <Icon name="more" size={16} />
      </IconButton>
      {opener && place && (
        <ContextMenu label={t('panel.more')} opener={opener} x={place.left} y={place.bottom + 4} close={close}>
          {/* Pressed again while nobody knows what came of it, it could make two. */}
          <MenuItem icon="copy" disabled={!peer || busy || error === 'workspace.createUncertain' || bot.kind === 'agent'} onClick={() => void duplicate()}>
            {t('workspace.duplicate')}
          </MenuItem>
          {bot.kind !== 'agent' && bot.category === 'chat' && (
            <MenuItem
              icon="download"
              onClick={() => {
                close()
                setSharing(true)
              }}
            >
              {t('workspace.share')}
            </MenuItem>
          )}
          {!bot.isMain && (
            <MenuItem
              icon="archive"
              danger
              onClick={() => {
                close()
                setArchiving(true)
              }}
            >
              {t('workspace.archiveBot')}
            </MenuItem>
          )}
        </ContextMenu>
      )}
      {sharing && <ShareDialog target={{ botIds: [bot.id] }} close={() => setSharing(false)} />}
      {archiving && <ArchiveDialog target={{ botId: bot.id, name: bot.name }} close={() => setArchiving(false)} onDone={closeBotPanel} />}
    </>
  )
}
