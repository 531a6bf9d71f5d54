/*
 * Lists the refused files with their reasons in an alert, which screen readers announce when it
 * appears, and lets each entry be dismissed by its id. For an image that isn't supported it also
 * offers a way to the model settings: `openModels` if the caller gave one, otherwise the general
 * settings at `models`.
 */
import { useNavigation } from '../../base/navigation.ts'
import { CloseButton } from '../../kit/CloseButton.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './attachments.module.css'
import type { Attachments } from './useAttachments.ts'

/** Which files don't go with the message, and why. */
export function AttachmentIssues({ issues, dismissIssue, openModels }: Pick<Attachments, 'issues' | 'dismissIssue'> & { openModels?: (() => void) | undefined }) {
  const t = useT()
  const { openSettings } = useNavigation()
  if (issues.length === 0) return null
  return (
    <div role="alert"><ul className={styles['issues']}>
      {issues.map(({ id, name, key }) => (
        <li key={id}>
          <span><strong>{name}</strong> {t(key)}</span>
          {key === 'attachments.imageUnsupported' && (
            <button type="button" onClick={openModels ?? (() => openSettings('models'))}>{t('chat.goToSettings')}</button>
          )}
          <CloseButton label={t('workspace.close')} onClick={() => dismissIssue(id)} />
        </li>
      ))}
    </ul></div>
  )
}
