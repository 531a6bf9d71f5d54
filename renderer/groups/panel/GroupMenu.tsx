import { useState } from 'react'

import { IconButton } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { ContextMenu, MenuItem } from '../../kit/menu/ContextMenu.tsx'
import { useT } from '../../kit/texts.ts'
import { ArchiveDialog } from '../../sidebar/dialogs/ArchiveDialog.tsx'
import { ShareDialog } from '../../teams/ShareDialog.tsx'

/** What can be done with a group as a whole. */
export function GroupMenu({ groupId, name }: { groupId: string; name: string }) {
  const t = useT()
  const [opener, setOpener] = useState<HTMLElement>()
  const [doing, setDoing] = useState<'share' | 'archive'>()
  const place = opener?.getBoundingClientRect()
  const choose = (action: typeof doing) => (): void => {
    setOpener(undefined)
    setDoing(action)
  }
  const stop = (): void => setDoing(undefined)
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
        <ContextMenu label={t('panel.more')} opener={opener} x={place.left} y={place.bottom + 4} close={() => setOpener(undefined)}>
          <MenuItem icon="download" onClick={choose('share')}>{t('workspace.share')}</MenuItem>
          <MenuItem icon="archive" danger onClick={choose('archive')}>{t('group.archive')}</MenuItem>
        </ContextMenu>
      )}
      {doing === 'share' && <ShareDialog target={{ groupId }} close={stop} />}
      {doing === 'archive' && <ArchiveDialog target={{ groupId, name }} close={stop} />}
    </>
  )
}
