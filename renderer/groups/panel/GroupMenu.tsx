/*
 * Offers sharing and archiving in a menu and opens the dialog for the chosen one.
 */
import { useState } from 'react'

import { MoreMenu } from '../../kit/menu/MoreMenu.tsx'
import { useT } from '../../kit/texts.ts'
import { ArchiveDialog } from '../../sidebar/dialogs/ArchiveDialog.tsx'
import { ShareDialog } from '../../teams/ShareDialog.tsx'

/** What can be done with a group as a whole. */
export function GroupMenu({ groupId, name }: { groupId: string; name: string }) {
  const t = useT()
  // One value for both dialogs, so they cannot be open together; undefined means that neither is.
  const [doing, setDoing] = useState<'share' | 'archive'>()
  const stop = (): void => setDoing(undefined)
  // A dialog is mounted only while it is open, so it begins with fresh state each time.
  return (
    <>
      <MoreMenu
        label={t('panel.more')}
        entries={[
          { icon: 'download', label: t('workspace.share'), onClick: () => setDoing('share') },
          { icon: 'archive', danger: true, label: t('group.archive'), onClick: () => setDoing('archive') },
        ]}
      />
      {doing === 'share' && <ShareDialog target={{ groupId }} close={stop} />}
      {doing === 'archive' && <ArchiveDialog target={{ groupId, name }} close={stop} />}
    </>
  )
}
