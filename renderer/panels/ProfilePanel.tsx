/*
 * Shows the person's avatar from the settings and saves a new one through update, which is given
 * that one field. Uploading is disabled while there is no peer.
 */
import { useRpc } from '../base/rpc.ts'
import { useSettings } from '../base/settings.ts'
import { AvatarUpload } from '../common/AvatarUpload.tsx'
import { Avatar } from '../kit/Avatar.tsx'
import styles from './ProfilePanel.module.css'

/** The picture that stands for the person. */
export function ProfilePanel() {
  const { peer } = useRpc()
  const { settings, update } = useSettings()
  // Undefined while there are no settings; the avatar is then given null.
  const image = settings?.userAvatar
  return (
    <div className={styles['profile']}>
      <Avatar image={image ?? null} size={80} label="" />
      <AvatarUpload image={image} disabled={!peer} save={(userAvatar) => update({ userAvatar })} />
    </div>
  )
}
